import { afterAll, beforeAll, expect, test, vi } from "vitest";
import type { ReplyChannels } from "../../main/platform/messages/addIpcAsyncListener.ts";
import { connectBroadcast } from "../../shared/ipc/sendIPCEvent.ts";
import { toasts } from "../_components/feedback/toast.ts";
import type * as TarnwellSignIn from "./tarnwellSignIn.ts";

const set = vi.fn(async (_options: object) => true);
const remove = vi.fn(async (_name: string) => {});
const send = vi.fn<(channel: string, args: string) => void>();
const link = "tarnwell-orvel://app/view/foo?k=key&s=secret&client_id=7";
let signIn: typeof TarnwellSignIn;

beforeAll(async () => {
  vi.stubGlobal("window", { desktopShell: { remoteAsync: () => ({ set, remove }) } });
  vi.stubGlobal("reportError", () => {});
  connectBroadcast({ toWindow: () => {}, toMainProcess: send });
  signIn = await import("./tarnwellSignIn.ts");
});
afterAll(() => vi.unstubAllGlobals());

test("a link signs in only while the user waits for one, and only once", async () => {
  await signIn.handleTarnwellAuth(link);
  signIn.beginTarnwellSignIn();
  await signIn.handleTarnwellAuth("tarnwell-orvel://app/view/foo?k=key&s=secret");
  set.mockResolvedValueOnce(false).mockRejectedValueOnce(new Error("The disk is full."));
  await signIn.handleTarnwellAuth(link);
  await signIn.handleTarnwellAuth(link);
  expect(send.mock.calls.map(([channel]) => channel)).not.toContain("refreshTarnAPI");

  await signIn.handleTarnwellAuth(link);
  await signIn.handleTarnwellAuth(link);
  const data = { authKey: "key", secret: "secret", clientId: "7" };
  const call = [{ name: "tarnwell-api", data, encrypted: true }];
  expect(set.mock.calls).toEqual([call, call, call]);
  expect(send.mock.calls.at(-1)![0]).toBe("refreshTarnAPI");
  // The profile of whoever was signed in before.
  expect(remove.mock.calls).toEqual([["profiles-user"]]);

  vi.useFakeTimers({ now: Date.now() });
  signIn.beginTarnwellSignIn();
  vi.setSystemTime(Date.now() + 60 * 60 * 1000);
  await signIn.handleTarnwellAuth(link);
  vi.useRealTimers();
  expect(set).toHaveBeenCalledTimes(3);
});

test("who has no browser learns it, and doesn't wait for one", async () => {
  const listeners = new Map<string, (event: object, answer: boolean) => void>();
  const desktopShell = {
    on: (channel: string, listener: () => void) => {
      listeners.set(channel, listener);
      return () => {};
    },
    send: (_channel: string, { successReplyChannel }: ReplyChannels) => listeners.get(successReplyChannel)!({}, false),
  };
  vi.stubGlobal("window", { desktopShell });
  await signIn.signInToTarnwell();
  expect(toasts.getItems().at(-1)?.content.content).toContain("No browser could be opened.");
});
