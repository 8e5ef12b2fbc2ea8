import { afterEach, expect, test, vi } from "vitest";
import type { ReplyChannels } from "../../main/platform/messages/addIpcAsyncListener.ts";
import type { SiteStatus } from "../../shared/constants/siteStatuses.ts";
import { toasts } from "../_components/feedback/toast.ts";
import type { SiteStore } from "../_stores/SiteStore.ts";
import { startSiteAndOpen } from "./startSiteAndOpen.ts";

afterEach(() => vi.unstubAllGlobals());

test.each<{ before: SiteStatus; afterStart?: SiteStatus; isAnswering?: boolean; expected: unknown[] }>([
  { before: "running", expected: ["open"] },
  {
    before: "halted",
    afterStart: "running",
    isAnswering: true,
    expected: ["startSite", "siteDatabase:waitForDB", "open"],
  },
  {
    before: "halted",
    afterStart: "running",
    isAnswering: false,
    expected: ["startSite", "siteDatabase:waitForDB", "toast"],
  },
  { before: "halted", afterStart: "halted", expected: ["startSite"] },
])("from $before to $afterStart, database answering: $isAnswering", async (situation) => {
  const happened: string[] = [];
  const site = { id: "shop", name: "Shop", siteStatus: situation.before } as { siteStatus: SiteStatus };
  const listeners = new Map<string, (event: object, answer: unknown) => void>();
  vi.stubGlobal("window", {
    desktopShell: {
      on: (channel: string, listener: () => void) => {
        listeners.set(channel, listener);
        return () => listeners.delete(channel);
      },
      send: (channel: string, { successReplyChannel }: ReplyChannels) => {
        happened.push(channel);
        if (channel === "startSite") site.siteStatus = situation.afterStart!;
        listeners.get(successReplyChannel)!({}, situation.isAnswering);
      },
    },
  });
  vi.spyOn(toasts, "show").mockImplementation(() => void happened.push("toast"));
  const open = async () => void happened.push("open");
  await startSiteAndOpen(site as SiteStore, open, "open-site");
  expect(happened).toEqual(situation.expected);
});
