import { HooksMain } from "../../shared/hooks/HooksMain.ts";
import type { Logger } from "../../shared/logging.ts";
import { Site } from "../../shared/models/Site.ts";
import { orvelLogger } from "../_helpers/orvelLogger.ts";
import type { Services } from "../serviceContainer/Services.ts";

interface Collaborators {
  siteDatabase: Pick<Services["siteDatabase"], "getTablePrefix" | "runQuery" | "waitForDB">;
  wpCli: Pick<Services["wpCli"], "isMultisite" | "run">;
}

interface Options {
  /** Or its id. */
  site: Site | string | null | undefined;
  oldDomain: string;
  newDomain: string;
  /** Of all addresses afterwards. Without it each keeps its own. */
  desiredProtocol?: "http" | "https";
}

const combinations = [
  { protocol: "http", prefix: "" },
  { protocol: "http", prefix: "www." },
  { protocol: "https", prefix: "" },
  { protocol: "https", prefix: "www." },
];

/** Moves the addresses in a site's database to another domain. */
export class SearchReplacerWPDatabaseDomain {
  readonly #services: Collaborators;
  readonly #options: Options;
  readonly #logger: Logger = orvelLogger.child({ thread: "main", class: "SearchReplacerWPDatabaseDomain" });

  constructor(services: Collaborators, options: Options) {
    this.#services = services;
    this.#options = options;
  }

  async run(): Promise<void> {
    const { siteDatabase, wpCli } = this.#services;
    const { oldDomain, newDomain } = this.#options;
    const site = typeof this.#options.site === "string" ? Site.find(this.#options.site) : this.#options.site;
    if (!site) throw new Error("Site not provided.");
    this.#logger.info(`Changing database domain for ${site.id}`);
    await siteDatabase.waitForDB(site);
    const subSiteURLs = await this.#findSubSiteURLs(site);
    if (await wpCli.isMultisite(site)) await this.#replaceInNetwork(site, subSiteURLs);
    else await this.#replaceInSite(site);
    await HooksMain.doActions("searchReplaceWPDatabase", { site, oldDomain, newDomain, subSiteURLs });
  }

  /** None when the site is no network. */
  async #findSubSiteURLs(site: Site): Promise<string[]> {
    const { siteDatabase } = this.#services;
    try {
      const table = `${await siteDatabase.getTablePrefix(site)}blogs`.replaceAll("`", "``");
      const rows = (await siteDatabase.runQuery(site, `SELECT domain, path FROM \`${table}\``)).split(/\r?\n/);
      return rows.filter(Boolean).map((row) => {
        const columns = row.split("\t").filter((column) => column !== "/");
        return `http://${columns.join("")}`;
      });
    } catch {
      return [];
    }
  }

  async #replaceInSite(site: Site): Promise<void> {
    const { oldDomain, newDomain } = this.#options;
    for (const { protocol, prefix } of combinations) {
      const [from, to] = [oldDomain, newDomain].map((domain) => prefix + withoutStart(domain, prefix));
      await this.#replace(site, [`--url=${oldDomain}`], protocol, from!, to!);
    }
  }

  async #replaceInNetwork(site: Site, subSiteURLs: string[]): Promise<void> {
    const { oldDomain, newDomain } = this.#options;
    // The main site is one of them.
    if (subSiteURLs.length === 0) throw new Error("The sites of this network could not be read.");
    // Sub-sites may share a domain. A second round would make "shop.localhosthost" of a new "shop.localhost".
    const subSiteDomains = new Set(subSiteURLs.filter((url) => URL.canParse(url)).map((url) => new URL(url).host));
    for (const subSiteDomain of subSiteDomains) {
      for (const { protocol, prefix } of combinations) {
        const from = withoutStart(subSiteDomain, prefix);
        const to = `.${from}`.endsWith(`.${oldDomain}`) ? from.slice(0, -oldDomain.length) + newDomain : from;
        await this.#replace(site, [], protocol, prefix + from, prefix + to).catch((error: unknown) =>
          this.#logger.warn("The addresses of a sub-site were not replaced.", { subSiteDomain, error }),
        );
      }
    }
    const tables = ["*site", "*blogs", "--include-columns=domain"];
    await this.#services.wpCli.run(site, ["search-replace", oldDomain, newDomain, ...tables]);
  }

  async #replace(site: Site, flags: string[], protocol: string, from: string, to: string): Promise<void> {
    const [oldURL, newURL] = [`${protocol}://${from}`, `${this.#options.desiredProtocol ?? protocol}://${to}`];
    await this.#services.wpCli.run(site, [...flags, "search-replace", "--all-tables-with-prefix", oldURL, newURL]);
  }
}

function withoutStart(text: string, start: string): string {
  return text.startsWith(start) ? text.slice(start.length) : text;
}
