import type { AnalyticsProperties } from "../../shared/analytics/AnalyticsV2API.ts";
import { analyticsV2 } from "./analyticsV2.ts";
import { ipcAsync, type RequestArguments } from "./ipcAsync.ts";

interface TrackedCall<Channel extends string> {
  event: string;
  eventProps?: AnalyticsProperties;
  channel: Channel;
  /** The request's only argument. */
  channelArgs?: RequestArguments<Channel>[0];
}

/**
 * Sends a request, and records its start and whether it succeeded. Never rejects and never returns the answer, so only
 * use it if the user learns about failures in another way.
 */
export async function ipcAsyncWithAnalyticsTracking<Channel extends string>({
  event,
  eventProps,
  channel,
  channelArgs,
}: TrackedCall<Channel>): Promise<void> {
  const record = analyticsV2.trackEventWithStatus(event, eventProps);
  record("start");
  const status = await ipcAsync(channel, ...([channelArgs] as RequestArguments<Channel>)).then(
    () => "success",
    () => "failure",
  );
  record(status);
}
