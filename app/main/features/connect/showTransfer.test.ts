import { afterEach, beforeEach, expect, test } from "vitest";
import { SiteFixture } from "../../sites/siteProvisioner/testing/SiteFixture.ts";
import { showTransfer } from "./showTransfer.ts";

let fixture: SiteFixture;

beforeEach(() => {
  fixture = new SiteFixture();
});
afterEach(() => fixture.close());

test("a transfer goes on before people's eyes when somebody stops its site", async () => {
  const { messages, news, running, services } = fixture;
  const site = fixture.addSite("shop");
  running.add("shop");
  messages.on("updateSiteMessage", (_event, _id, message: { label: string } | null) => {
    news.push(message?.label ?? "no label");
  });
  await showTransfer(services, site, "pulling", async () => {
    services.siteProgress.show("shop", "Putting back the old content");
    running.delete("shop");
    services.sendIPCEvent("updateSiteStatus", "shop", "halted");
    services.sendIPCEvent("siteStopped", site);
  });
  expect(news).toEqual([
    "shop pulling",
    "no label",
    "Putting back the old content",
    "shop halted",
    "shop pulling",
    "shop halted",
    "no label",
  ]);
});
