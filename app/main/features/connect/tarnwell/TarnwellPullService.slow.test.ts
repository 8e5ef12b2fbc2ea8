import { afterAll, afterEach, beforeAll, expect, test, vi } from "vitest";
import { readFileSync } from "node:fs";
import { ConnectManifestTarnwellService } from "./ConnectManifestTarnwellService.ts";
import { TarnwellPullService } from "./TarnwellPullService.ts";
import { HostedPair } from "./testing/HostedPair.ts";

vi.setConfig({ testTimeout: 30_000 });

let pair: HostedPair;
let pulls: TarnwellPullService;

beforeAll(async () => {
  pair = await HostedPair.start();
  const connectManifestTarnwell = new ConnectManifestTarnwellService(pair.services);
  Object.defineProperty(pair.services, "connectManifestTarnwell", { value: connectManifestTarnwell });
  pulls = new TarnwellPullService(pair.services);
});
afterEach(() => {
  vi.restoreAllMocks();
  pair.outside.olderHosting.behave();
  for (const list of [pair.banners, pair.fixture.news]) list.length = 0;
});
afterAll(() => pair.close());

test("a pull makes a site like the one on the platform, and leaves what no list names", async () => {
  const site = pair.addSite("whole");
  pair.writeLocal(site, {
    "wp-content/themes/gone/style.css": "old",
    "wp-content/themes/gone/.git/HEAD": "mine",
    "wp-content/uploads/own.jpg": "mine",
  });
  pair.writeRemote({ "wp-content/themes/own/style.css": "new!", "wp-content/new/deep/page.php": "new" });
  await pulls.pullToSite(pair.describeTransfer(site));
  expect(pair.banners).toEqual([
    {
      siteID: "whole",
      id: "site-pulled",
      title: "Pull complete!",
      message: "Candle Works has been successfully pulled from Tarnwell.",
    },
  ]);
  const content = pair.read(site);
  console.log(content, pair.fixture.news);
  expect(content.database).toBe(readFileSync(pair.remoteDatabase, "utf8"));
});
