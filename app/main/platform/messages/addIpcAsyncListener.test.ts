/*
 * Tests both ends of the request channel together: `ipcAsync` in the page and
 * `addIpcAsyncListener` in the main process. `messages` carries requests to the handlers, and
 * `pageListeners` carries the answers back. Several tests check that `pageListeners` is empty at
 * the end, since a listener that a finished call leaves behind would stay there.
 */
import { EventEmitter } from "node:events";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { ipcAsync } from "../../../renderer/_helpers/ipcAsync.ts";
import { Messages } from "../../../shell/main/Messages.ts";
import type { DesktopShell, SenderEvent } from "../../../shell/shell.ts";
import type { Env } from "../env.ts";
import { createServiceContainer } from "../../start/createServiceContainer.ts";
import { addIpcAsyncListener, refuseUnknownRequests } from "./addIpcAsyncListener.ts";

const messages = new Messages();
const pageListeners = new EventEmitter();
const sent = vi.fn<() => void>();

/** Connects one page and the main process in memory. The messages are converted to JSON, as in the real application. */
beforeAll(() => {
  // Converts at once but delivers later, so a value that JSON can't hold throws at the sender, and
  // no answer arrives during the call itself.
  const carry = (args: unknown[], deliver: (args: unknown[]) => void) => {
    const wire = JSON.stringify(args);
    setImmediate(() => deliver(JSON.parse(wire) as unknown[]));
  };
  const event = {
    reply: (channel, ...args) => carry(args, (copy) => pageListeners.emit(channel, {}, ...copy)),
  } as SenderEvent;
  const desktopShell = {
    on: (channel: string, listener: () => void) => {
      pageListeners.on(channel, listener);
      return () => pageListeners.off(channel, listener);
    },
    send: (channel: string, ...args: unknown[]) => {
      // Counted before the conversion, so a message that can't be converted would still count as
      // sent.
      sent();
      carry(args, (copy) => messages.raise(channel, event, copy));
    },
  };
  vi.stubGlobal("window", { desktopShell });
  createServiceContainer({ desktopShell: { messages } as unknown as DesktopShell, env: {} as Env });
});
afterAll(() => {
  vi.unstubAllGlobals();
});

// These channels only exist in this test, so their names are typed as plain strings.
const channel = (name: string): string => `test:${name}`;

test("calls on one channel get their own answers, whichever comes first", async () => {
  addIpcAsyncListener(channel("wait"), async (ms: number, when: string) => {
    await new Promise((resolve) => setTimeout(resolve, ms));
    return { ms, when };
  });
  const when = new Date(0);
  // The second call is answered first, so answers matched by their order would be swapped. The
  // dates arrive as text because of JSON.
  expect(await Promise.all([ipcAsync(channel("wait"), 30, when), ipcAsync(channel("wait"), 0, when)])).toEqual([
    { ms: 30, when: when.toISOString() },
    { ms: 0, when: when.toISOString() },
  ]);
  expect(pageListeners.eventNames()).toEqual([]);
});

test("a handler that gives nothing answers null", async () => {
  addIpcAsyncListener(channel("nothing"), () => undefined);
  // JSON has no undefined: in a list of arguments it becomes null.
  expect(await ipcAsync(channel("nothing"))).toBeNull();
});

const circle: { self?: unknown } = {};
circle.self = circle;

// Only the message of an `Error` reaches the page; other reasons leave `messageMain` undefined.
// The circle is a successful result that fails on its way back, when it is converted.
test.each([
  ["error", () => Promise.reject(new RangeError("no port left")), "no port left"],
  ["text", () => Promise.reject("no port left"), undefined],
  ["nothing", () => Promise.reject(), undefined],
  ["circle", () => circle, expect.stringContaining("circular")],
])("a call fails with what the main process tells of its %s", async (name, handler, messageMain) => {
  addIpcAsyncListener(channel(`fail-${name}`), handler);
  // The date shows that `channelArgs` holds the caller's own values, because a JSON copy would
  // have a text here.
  const site = { id: "abc", started: new Date() };
  await expect(ipcAsync(channel(`fail-${name}`), site)).rejects.toMatchObject({
    name: "IpcAsyncError",
    channel: `test:fail-${name}`,
    channelArgs: [site],
    messageMain,
  });
  expect(pageListeners.eventNames()).toEqual([]);
});

test("a call that no service answers fails at once", async () => {
  refuseUnknownRequests(messages);
  await expect(ipcAsync(channel("unknown"))).rejects.toMatchObject({
    messageMain: "Nothing answers requests on test:unknown.",
  });
});

test("a call fails when its answer can't come any more", async () => {
  addIpcAsyncListener(channel("silent"), () => new Promise(() => {}));
  const call = ipcAsync(channel("silent"));
  // Comes before the request is even delivered, so `ipcAsync` has to listen for a lost connection
  // from the start of the call.
  pageListeners.emit("connection-lost", {});
  await expect(call).rejects.toMatchObject({ messageMain: "The connection to Orvel was lost." });
  expect(pageListeners.eventNames()).toEqual([]);
});

test("what can't be sent fails before anything is", async () => {
  // Earlier tests have sent messages through the same mock.
  sent.mockClear();
  await expect(ipcAsync(channel("nothing"), circle)).rejects.toThrow("circular");
  expect(sent).not.toHaveBeenCalled();
});

test("a message that ipcAsync did not make runs no handler", () => {
  const handler = vi.fn<() => void>();
  addIpcAsyncListener(channel("strict"), handler);
  // No argument, a plain text, and reply channels of which one is empty.
  for (const args of [[], ["siteId"], [{ successReplyChannel: "a", errorReplyChannel: "" }]]) {
    expect(() => messages.emit(channel("strict"), ...args)).toThrow("Missing replyChannels in IPC event to channel");
  }
  expect(handler).not.toHaveBeenCalled();
});
