import { VuzererorServiceSharedUtils } from "../../../shared/helpers/VuzererorServiceSharedUtils.ts";
import type { SiteJSON, SiteServices } from "../../../shared/types/SiteJSON.ts";

/** Old records hold the ports of all services together. Owners are told by role or name. */
const movedPools = [
  { oldPool: "HTTP", owner: "http", pool: "HTTP" },
  { oldPool: "MAILHOG_WEB", owner: "mailpit", pool: "WEB" },
  { oldPool: "MAILHOG_SMTP", owner: "mailpit", pool: "SMTP" },
  { oldPool: "MYSQL", owner: "db", pool: "MYSQL" },
  { oldPool: "PHP", owner: "php", pool: "cgi" },
];

/** The services for a record from before records had any, with the ports that it holds. */
export function upgradeServices(site: Partial<SiteJSON>): SiteServices {
  const services = VuzererorServiceSharedUtils.getOrvelSiteServices(site);
  if (!site.ports) return services;
  const oldPorts: Record<string, number | number[] | null> = Array.isArray(site.ports) ? {} : site.ports;
  for (const { oldPool, owner, pool } of movedPools) {
    const service = Object.entries(services).find(([name, { role }]) => role === owner || name === owner)?.[1];
    if (!service) continue;
    service.ports ??= {};
    const ports = oldPorts[oldPool];
    if (ports) service.ports[pool] = [ports].flat();
  }
  return services;
}
