import { expect, test, vi } from "vitest";
import { Site } from "../../../shared/models/Site.ts";
import type { Services } from "../../start/Services.ts";
import { SiteQueue } from "../registry/SiteQueue.ts";
import { MultiSiteService } from "./MultiSiteService.ts";

const site = new Site({ id: "shops", name: "Shops", domain: "www.shops.local", services: {} });
const ownAddresses = ["http://shops.local/", "https://rolls.Shops.local/"];
const foreignAddresses = ["http://www.bank.example/", "http://notshops.local/"];

test.each([
  ["an import or a copy", undefined, ownAddresses],
  ["the button, if people refuse", 0, ownAddresses],
  ["the button, if people agree", 1, [...ownAddresses, ...foreignAddresses]],
])("of a network's domains, %s brings the right ones into the hosts file", async (_case, response, expected) => {
  const updateSite = vi.fn<(id: string, members: unknown) => void>();
  const showMessageBox = vi.fn<(...args: unknown[]) => Promise<unknown>>(async () => ({ response }));
  let pressButton: ((site: Site) => Promise<void>) | undefined;
  const service = new MultiSiteService({
    addIpcAsyncListener: (_channel: string, listener: typeof pressButton) => (pressButton = listener),
    desktopShell: { dialogs: { showMessageBox } },
    sendIPCEvent: () => {},
    siteData: { getSite: () => site, updateSite },
    siteQueue: new SiteQueue(),
    wpCli: { run: async () => `${[...ownAddresses, ...foreignAddresses].join("\r\n")}\n` },
  } as unknown as Services);
  service.listen();
  await (response === undefined ? service.syncSubdomains(site) : pressButton!(site));
  expect(updateSite.mock.calls).toEqual([["shops", { multiSiteDomains: expected }]]);
  const question = expect.objectContaining({ message: expect.stringContaining("www.bank.example\nnotshops.local") });
  expect(showMessageBox.mock.calls).toEqual(response === undefined ? [] : [[null, question]]);
});
