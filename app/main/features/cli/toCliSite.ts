import { toMultiSiteType } from "../../../shared/cli/multiSiteTypes.ts";
import type { CliSite, CliSiteDetail } from "../../../shared/cli/records.ts";
import type { Site } from "../../../shared/models/Site.ts";

export function toCliSite({ id, name, path, domain, url }: Site, status: string): CliSite {
  return { id, name, path, domain, url, status };
}

export function toCliSiteDetail(site: Site, status: string): CliSiteDetail {
  const { id, name, path, domain, url, adminUrl, multiSite, protocol } = site;
  const { app, webRoot, logs, runData, conf, confTemplates, sql } = site.paths;
  return {
    id,
    name,
    path,
    domain,
    url,
    adminUrl,
    status,
    multiSite: toMultiSiteType(multiSite),
    protocol: protocol ?? "http",
    services: Object.fromEntries(
      Object.entries(site.services).map(([key, service]) => [
        key,
        { name: service.name ?? key, version: service.version },
      ]),
    ),
    paths: { app, webRoot, logs, runData, conf, confTemplates, sql },
  };
}
