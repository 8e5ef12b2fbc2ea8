import { once } from "node:events";
import { createServer, type Server } from "node:net";
import { networkInterfaces } from "node:os";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { takePorts } from "../../../../test/support/takePorts.ts";
import type { Site } from "../../../shared/models/Site.ts";
import type { SiteJSON } from "../../../shared/types/SiteJSON.ts";
import { PortsService } from "./PortsService.ts";
import type { SiteDataService } from "./SiteDataService.ts";

type Pools = Record<string, number[]>;

let sites: Record<string, Site>;
let programs: Server[];
let ports: PortsService;
const updateSite = vi.fn<(id: string, changes: Partial<SiteJSON>) => void>();

/** The first of the ports that no other test uses. */
let base: number;
let releasePorts: () => void;

function addSite(id: string, services: Record<string, Pools | undefined>): Site {
  const entries = Object.entries(services).map(([name, pools]) => [name, { version: "1.0.0", ports: pools }]);
  const site = { id, services: Object.fromEntries(entries) } as Site;
  sites[id] = structuredClone(site);
  return site;
}

/** Has another program of this machine at the port. One that is already there is just as good. */
async function occupy(port: number, host?: string): Promise<void> {
  const program = createServer().listen(port, host);
  programs.push(program);
  await once(program, "listening").catch(() => undefined);
}

const pools = (site: Site) => Object.values(site.services).map((service) => service.ports);

beforeEach(async () => {
  ({ first: base, release: releasePorts } = await takePorts());
  sites = {};
  programs = [];
  updateSite.mockReset().mockImplementation((id, changes) => {
    // The registry keeps no connection to what it was given.
    if (sites[id]) Object.assign(sites[id], structuredClone(changes));
  });
  ports = new PortsService({ siteData: { getSites: () => sites, updateSite } as unknown as SiteDataService });
});
afterEach(() => {
  for (const program of programs) program.close();
  releasePorts();
  globalThis.localhostRouting = undefined;
});

const hasIpv6 = Object.values(networkInterfaces()).some((each) => each?.some(({ address }) => address === "::1"));
test.each(["0.0.0.0", "127.0.0.1", ...(hasIpv6 ? ["::1"] : [])])(
  "a port is free when neither a program on %s nor a site has it",
  async (host) => {
    addSite("stopped", { mysql: { MYSQL: [base + 1, base + 2] } });
    await occupy(base, host);
    expect(await ports.getAvailablePort([base + 3], base)).toBe(base + 4);
    // The one that is asked for may be a site's.
    expect(await ports.getAvailablePort([base + 1], base + 1)).toBe(base + 1);
  },
);

test("neither the port that browsers refuse nor the last one of all is given away", async () => {
  addSite("greedy", { php: { cgi: Array.from({ length: 80 }, (_, index) => 10_000 + index) } });
  expect(await ports.getAvailablePort()).toBeGreaterThan(10_080);
  await occupy(65_534);
  await expect(ports.getAvailablePort([], 65_534)).rejects.toThrow("Available port not found.");
});

test("sites that are created or started at once share no port", async () => {
  const wanted = { nginx: { HTTP: 1 }, mysql: { MYSQL: 1 }, mailpit: { WEB: 1, SMTP: 1 }, php: {} };
  const all = Array.from({ length: 20 }, (_, index) =>
    addSite(`site-${index}`, { nginx: undefined, mysql: undefined, mailpit: undefined, php: { old: [1] } }),
  );
  await Promise.all(all.map((site) => ports.allocatePorts(site, wanted)));

  const given = ports.getAllocatedSitePorts();
  expect(new Set(given).size).toBe(20 * 4);
  expect(Math.min(...given)).toBeGreaterThanOrEqual(10_000);
  expect(pools(all[0]!)).toEqual([
    { HTTP: [expect.any(Number)] },
    { MYSQL: [expect.any(Number)] },
    { WEB: [expect.any(Number)], SMTP: [expect.any(Number)] },
    {},
  ]);
  expect(updateSite).toHaveBeenCalledWith("site-0", { services: all[0]!.services });
});

test("at its start a site keeps its ports and its address, except the ports that others have", async () => {
  addSite("other", { mysql: { MYSQL: [base + 3] }, php: { cgi: [base + 10] } });
  const site = addSite("site", {
    nginx: { HTTP: [base] },
    mysql: { MYSQL: [base + 2, base + 6, base + 7] },
    mailpit: { WEB: [base + 4], SMTP: [base + 1], none: [] },
    php: { cgi: [base + 10] },
  });
  await occupy(base);
  await occupy(base + 1);
  await occupy(base + 2);
  expect(await ports.checkAndReplaceUnavailablePorts(site)).toEqual({ site, domains: { old: "", new: "" } });
  expect(pools(site)).toEqual([
    { HTTP: [base + 5] },
    { MYSQL: [base + 8] },
    { WEB: [base + 4], SMTP: [base + 9], none: [expect.any(Number)] },
    { cgi: [base + 11] },
  ]);
  expect(updateSite.mock.calls).toEqual([["site", { services: site.services }]]);
});

test("a site that is reached by its port gets a new address", async () => {
  globalThis.localhostRouting = true;
  const site = addSite("site", { nginx: { HTTP: [base] } });
  await occupy(base);
  const { domains } = await ports.checkAndReplaceUnavailablePorts(site);
  expect(domains).toEqual({ old: `localhost:${base}`, new: `localhost:${base + 1}` });
  expect(pools(site)).toEqual([{ HTTP: [base + 1] }]);
});

test("pools are filled with ports that the caller does not have yet", async () => {
  const { ports: given, blacklistedPorts } = await ports.processPortPoolAllocationRequest({ a: 2, b: 0 }, [10_000]);
  expect(given).toEqual({ a: [expect.any(Number), expect.any(Number)], b: [] });
  expect(blacklistedPorts).toEqual([10_000, ...given.a!]);
  expect(new Set(blacklistedPorts).size).toBe(3);
});
