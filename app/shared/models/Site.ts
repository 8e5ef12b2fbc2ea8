import { SiteServiceRole } from "../constants/siteRecords.ts";
import { formatHomePath } from "../helpers/formatHomePath.ts";
import { getSafePath } from "../helpers/getSafePath.ts";
import { joinPaths } from "../helpers/joinPaths.ts";
import { HooksMain } from "../hooks/HooksMain.ts";
import { processContext } from "../processContext.ts";
import type { SiteJSON, SiteService } from "../types/SiteJSON.ts";

/** A site's folders. */
interface SitePaths {
  app: string;
  /** Database dumps. */
  sql: string;
  /** What the web server serves. */
  webRoot: string;
  /** The site's own copies of the configuration templates. */
  confTemplates: string;
  logs: string;
  /** Files that only the running services need, outside the site's folder. */
  runData: string;
  /** The configuration of the running services. */
  conf: string;
}

type NamedService = SiteService & { name: string };

let getStoredSite = (_id: string): SiteJSON | null => {
  throw new Error("This process can't reach the site registry.");
};

/** Called once by each process that looks sites up by their ids. */
export function connectSiteRegistry(getSite: typeof getStoredSite): void {
  getStoredSite = getSite;
}

/** Declares the members of the record for `Site`, whose constructor copies them. */
const Members = class {} as new () => SiteJSON;

/**
 * A site, with its record and everything that can be derived from it. Changed members are only stored when the site is
 * passed to the registry.
 */
export class Site extends Members {
  /** A record with an id but without services is completed from the registry. Its own members take precedence. */
  constructor(record: Partial<SiteJSON>) {
    super();
    const stored = record.id && !record.services ? getStoredSite(record.id) : null;
    const members = { ...stored, ...record, ...(stored && { services: stored.services }) };
    // Windows get records with derived values from queries. Leave these out: this class computes them.
    const isOwn = ([name]: [string, unknown]) => !(name in Site.prototype);
    Object.assign(this, Object.fromEntries(Object.entries(members).filter(isOwn)));
  }

  static find(id: string): Site | null {
    const stored = getStoredSite(id);
    return stored && new Site(stored);
  }

  /** Returns the record that the registry stores. */
  toJSON(): SiteJSON {
    const record: SiteJSON & { container?: unknown } = Object.assign({}, this);
    delete record.container;
    // Stores in windows may turn an array into an object with the indexes as keys.
    if (record.hostConnections) record.hostConnections = Object.values(record.hostConnections);
    return record;
  }

  getService(name: string): NamedService | null {
    const service = this.services?.[name];
    return service ? { ...service, name } : null;
  }

  getServices(): NamedService[] {
    return Object.entries(this.services ?? {}).map(([key, service]) => ({ ...service, name: service.name ?? key }));
  }

  getSiteServiceByRole(role: SiteServiceRole): NamedService | undefined {
    const name = Object.keys(this.services ?? {}).find((key) => this.services[key]?.role === role);
    return name === undefined ? undefined : this.getService(name)!;
  }

  get longPath(): string {
    return formatHomePath(this.path);
  }

  get paths(): SitePaths {
    const siteFolder = getSafePath(this.longPath);
    const app = joinPaths(siteFolder, "app");
    const runData = joinPaths(getSafePath(processContext.shellPaths!.userDataPath), "run", this.id);
    return {
      app,
      sql: joinPaths(app, "sql"),
      webRoot: joinPaths(app, "public"),
      confTemplates: joinPaths(siteFolder, "conf"),
      logs: joinPaths(siteFolder, "logs"),
      runData,
      conf: joinPaths(runData, "conf"),
    };
  }

  get httpPort(): number | undefined {
    return this.getSiteServiceByRole(SiteServiceRole.HTTP)?.ports?.HTTP?.[0];
  }

  /** The port that visitors use. */
  get frontendPort(): number | undefined {
    const frontend = this.getSiteServiceByRole(SiteServiceRole.FRONTEND);
    return frontend ? frontend.ports?.HTTP?.[0] : this.httpPort;
  }

  /** The host where WordPress answers. */
  get host(): string {
    const isBehindFrontend = this.getSiteServiceByRole(SiteServiceRole.FRONTEND) !== undefined;
    return chooseHost(this.domain, this.httpPort, isBehindFrontend || globalThis.localhostRouting);
  }

  /** The host that visitors use. */
  get frontendHost(): string {
    return chooseHost(this.domain, this.frontendPort, globalThis.localhostRouting);
  }

  get url(): string {
    return filterAddress("siteUrl", `${this.protocol ?? "http"}://${this.frontendHost}`, this);
  }

  get backendUrl(): string {
    return filterAddress("siteUrl", `${this.protocol ?? "http"}://${this.host}`, this);
  }

  get frontendUrl(): string {
    return this.url;
  }

  get adminUrl(): string {
    return filterAddress("siteAdminUrl", `${this.backendUrl}/wp-admin/`, this);
  }
}

/** An add-on that fails or returns nothing is left out. Otherwise, no list of sites could be shown. */
function filterAddress(hook: "siteUrl" | "siteAdminUrl", address: string, site: Site): string {
  return HooksMain.tryFilters(hook, address, site) || address;
}

/** Returns the domain as long as the site has no ports. */
function chooseHost(domain: string, port: number | undefined, onLocalhost: boolean | undefined): string {
  return onLocalhost && port && !globalThis.forceSiteDomainAsHost ? `localhost:${port}` : domain;
}
