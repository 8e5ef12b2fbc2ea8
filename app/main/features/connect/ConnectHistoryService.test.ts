import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { processContext } from "../../../shared/processContext.ts";
import type { ConnectHistoryEvent } from "../../../shared/types/ConnectHistoryEvent.ts";
import type { SiteBanner } from "../../../shared/types/SiteBanner.ts";
import { Messages } from "../../../shell/main/Messages.ts";
import { UserData } from "../../platform/app/UserData.ts";
import { ConnectHistoryService } from "./ConnectHistoryService.ts";

let folder: string;
let news: string[];
let history: ConnectHistoryService;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "orvel-history-"));
  processContext.shellPaths = { appPath: folder, resourcesPath: folder, userDataPath: folder };
  news = [];
  const sendIPCEvent = (channel: string) => void news.push(channel);
  history = new ConnectHistoryService({ sendIPCEvent, userData: UserData } as never);
});
afterEach(() => rmSync(folder, { recursive: true }));

test("people read that a transfer was cut short after each start, until they have seen it", async () => {
  const failure: SiteBanner = { siteID: "shop", id: "pushing-error", title: "Cut short", message: "" };
  history.expectFailure("shop", failure);
  const messages = new Messages();
  const startAgain = async () => {
    const next = new ConnectHistoryService({
      addIpcAsyncListener: () => {},
      desktopShell: { messages },
      userData: UserData,
    } as never);
    next.listen();
    await next.recover();
    return next.getFailure("shop");
  };
  expect([await startAgain(), await startAgain()]).toEqual([failure, failure]);
  messages.emit("clearSiteBanner", { siteID: "shop", id: "pushing-error" });
  expect(await startAgain()).toBeNull();
});

const push = (timestamp: number): ConnectHistoryEvent => ({ timestamp, direction: "push", environment: "staging" });

test("a site keeps its thirty latest pushes and pulls, the newest first", () => {
  expect(history.getEvents("shop")).toEqual([]);
  for (let time = 0; time <= 30; time++) history.storeEvent("shop", push(time));
  history.storeEvent("bakery", push(99));
  expect(history.getEvents("shop").map(({ timestamp }) => timestamp)).toEqual(Array.from(Array(30), (_, i) => 30 - i));
  expect(news).toEqual(Array(32).fill("connectHistoryService:newEventAdded"));

  for (const _ of ["now", "again"]) history.deleteEventsForSite("shop");
  expect([history.getEvents("shop"), history.getEvents("bakery")]).toEqual([[], [push(99)]]);
  expect(news).toHaveLength(32);
});
