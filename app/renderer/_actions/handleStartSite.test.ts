import { afterEach, expect, test, vi } from "vitest";
import type { ReplyChannels } from "../../main/platform/messages/addIpcAsyncListener.ts";
import { handleStartSite } from "./handleStartSite.ts";

afterEach(() => vi.unstubAllGlobals());

test("whoever clicks twice starts a site once, and can start it again later", async () => {
  const listeners = new Map<string, (event: object) => void>();
  const requests: ReplyChannels[] = [];
  vi.stubGlobal("window", {
    desktopShell: {
      on: (channel: string, listener: () => void) => {
        listeners.set(channel, listener);
        return () => listeners.delete(channel);
      },
      send: (_channel: string, replyChannels: ReplyChannels) => requests.push(replyChannels),
    },
  });
  const clicks = [handleStartSite({ id: "shop" }, "sidebar"), handleStartSite({ id: "shop" }, "top-right")];
  void handleStartSite({ id: "blog" }, "sidebar");
  expect(requests).toHaveLength(2);
  listeners.get(requests[0]!.successReplyChannel)!({});
  await Promise.all(clicks);
  void handleStartSite({ id: "shop" }, "sidebar");
  expect(requests).toHaveLength(3);
});
