import { afterEach, expect, test, vi } from "vitest";
import type { ReplyChannels } from "../../main/platform/messages/addIpcAsyncListener.ts";
import { connectBroadcast } from "../../shared/ipc/sendIPCEvent.ts";
import { ipcAsyncWithAnalyticsTracking } from "./ipcAsyncWithAnalyticsTracking.ts";

afterEach(() => vi.unstubAllGlobals());

test("a request and its end are recorded, and a failure goes no further", async () => {
  const happened: unknown[] = [];
  connectBroadcast({
    toWindow: () => {},
    toMainProcess: (_channel, args) => void happened.push(...(JSON.parse(args) as unknown[])),
  });
  const listeners = new Map<string, (event: object, answer?: unknown) => void>();
  const send = (channel: string, { successReplyChannel, errorReplyChannel }: ReplyChannels, ...args: unknown[]) => {
    happened.push(args);
    if (channel === "startSite") listeners.get(successReplyChannel)?.({}, null);
    else listeners.get(errorReplyChannel)?.({}, { message: "No port is left." });
  };
  const on = (channel: string, listener: () => void) => {
    listeners.set(channel, listener);
    return () => listeners.delete(channel);
  };
  vi.stubGlobal("window", { desktopShell: { send, on } });

  const eventProps = { location: "sidebar" };
  const channelArgs = { id: "a1" };
  await ipcAsyncWithAnalyticsTracking({
    event: "v2_site_start",
    eventProps,
    channel: "startSite" as string,
    channelArgs,
  });
  await ipcAsyncWithAnalyticsTracking({ event: "v2_site_stop", channel: "stopSite" as string });
  expect(happened).toEqual([
    "v2_site_start_start",
    eventProps,
    [{ id: "a1" }],
    "v2_site_start_success",
    eventProps,
    "v2_site_stop_start",
    {},
    [null],
    "v2_site_stop_failure",
    {},
  ]);
});
