import type { AnalyticsProperties } from "../../shared/analytics/AnalyticsV2API.ts";
import { analyticsV2 } from "./analyticsV2.ts";
import { ipcAsync, type RequestArguments } from "./ipcAsync.ts";

interface TrackedCall<Channel extends string> {
  event: string;
  eventProps?: AnalyticsProperties;
  channel: Channel;
  /** The one argument of the request, whatever it is. */
  channelArgs?: RequestArguments<Channel>[0];
}

/**
 * Asks the main process and records when that began and how it ended. For requests whose failure is shown by other
 * means: this never fails and tells nothing of the answer.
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
