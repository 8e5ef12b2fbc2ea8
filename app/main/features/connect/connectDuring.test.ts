import { setImmediate } from "node:timers/promises";
import { expect, test } from "vitest";
import type { HostConnection, SiteJSON } from "../../../shared/types/SiteJSON.ts";
import { connectDuring, putBackConnections } from "./connectDuring.ts";

globalThis.quitFlags = { willQuitApp: false };

const connection: HostConnection = { hostId: "vel", remoteSiteId: "3" };
const earlier: HostConnection = { hostId: "vel", remoteSiteId: "1" };

test.each([
  ["fails", async () => false, [earlier]],
  ["can't be asked for", () => Promise.reject(new Error("No answer.")), [earlier]],
  ["is cut short by the end of the application", () => new Promise<never>(() => {}), [earlier]],
  ["works", async () => true, [connection]],
])("after a pull that %s, a site has the connection that fits its content", async (_end, pull, expected) => {
  const site: Partial<SiteJSON> = { hostConnections: [earlier] };
  const records = new Map<string, unknown>();
  const services = {
    siteData: {
      getSite: () => site,
      updateSite: (_id: string, changes: Partial<SiteJSON>) => Object.assign(site, changes),
    },
    userData: {
      get: (name: string, usual: unknown) => records.get(name) ?? usual,
      set: (name: string, record: unknown) => records.set(name, record),
      remove: (name: string) => records.delete(name),
    },
  } as never;
  const transfer = () => {
    expect(site.hostConnections).toEqual([connection]);
    return pull();
  };
  await Promise.race([connectDuring(services, "shop", connection, transfer).catch(() => {}), setImmediate()]);
  await putBackConnections(services);
  expect(site.hostConnections).toEqual(expected);
});
