import { expect, test } from "vitest";
import { connectBroadcast, sendIPCEvent } from "./sendIPCEvent.ts";

function connect() {
  const delivered: unknown[][] = [];
  connectBroadcast({
    toWindow: (channel, args) => delivered.push(["window", channel, JSON.parse(args)]),
    toMainProcess: (channel, args) => delivered.push(["main process", channel, JSON.parse(args)]),
  });
  return delivered;
}

test("an event reaches the window and then the main process as plain data", () => {
  const delivered = connect();
  const site = { id: "a", startedAt: new Date(0), notes: undefined, toString: () => "a" };
  sendIPCEvent("siteCertTrusted", site, true);
  const args = [{ id: "a", startedAt: "1970-01-01T00:00:00.000Z" }, true];
  expect(delivered).toEqual([
    ["window", "siteCertTrusted", args],
    ["main process", "siteCertTrusted", args],
  ]);
});

test("an absent argument arrives as null, on a channel that only an add-on knows", () => {
  const delivered = connect();
  const channel: string = "some-addon:refresh";
  sendIPCEvent(channel, undefined, 1);
  expect(delivered[0]).toEqual(["window", channel, [null, 1]]);
});

test("arguments that contain themselves reach nobody", () => {
  const delivered = connect();
  const circle: { self?: unknown } = {};
  circle.self = circle;
  expect(() => sendIPCEvent("siteAdded", circle)).toThrow("Could serialize args provided to sendIPCEvent.");
  expect(delivered).toEqual([]);
});

test("only the compiler refuses misspelt channels and wrong arguments", () => {
  const delivered = connect();
  // @ts-expect-error No such channel.
  sendIPCEvent("updateSiteStatuses", "a", "running");
  // @ts-expect-error No such status.
  sendIPCEvent("updateSiteStatus", "a", "walking");
  expect(delivered).toHaveLength(4);
});
