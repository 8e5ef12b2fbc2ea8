import { HooksMain } from "../../../shared/hooks/HooksMain.ts";
import type { Logger } from "../../../shared/logging.ts";
import { Site } from "../../../shared/models/Site.ts";
import { orvelLogger } from "../../../node/orvelLogger.ts";
import type { SitesFloor } from "../SitesFloor.ts";
import { quoteName, quoteText } from "../siteDatabase/quoteSql.ts";
import { type Move, plainForms, type Protocol, replaceAddress } from "./addressForms.ts";
import { findAddresses, type FoundAddresses } from "./findAddresses.ts";
import { moveDomain } from "./moveDomain.ts";
import { replaceAddresses } from "./replaceAddresses.ts";

interface Collaborators {
  siteDatabase: Pick<SitesFloor["siteDatabase"], "getTablePrefix" | "runQuery" | "waitForDB">;
  wpCli: Pick<SitesFloor["wpCli"], "isMultisite" | "run">;
}

interface Options {
  /** The site or its id. */
  site: Site | string | null | undefined;
  oldDomain: string;
  newDomain: string;
  /** All addresses have it afterwards. Without it, each keeps its own. */
  desiredProtocol?: Protocol;
}

/** Moves the addresses in a site's database to another domain. */
export class SearchReplacerWPDatabaseDomain {
  readonly #services: Collaborators;
  readonly #options: Options;
  readonly #logger: Logger = orvelLogger.child({ thread: "main", class: "SearchReplacerWPDatabaseDomain" });
  /** The addresses that there are to replace. */
  #found!: FoundAddresses;
  readonly #moves: Move[] = [];

  constructor(services: Collaborators, options: Options) {
    this.#services = services;
    this.#options = options;
  }

  async run(): Promise<void> {
    const { siteDatabase } = this.#services;
    const { oldDomain, newDomain } = this.#options;
    const site = typeof this.#options.site === "string" ? Site.find(this.#options.site) : this.#options.site;
    if (!site) throw new Error("Site not provided.");
    this.#logger.info(`Changing database domain for ${site.id}`);
    await siteDatabase.waitForDB(site);
    const subSiteURLs = await this.#findSubSiteURLs(site);
    // What is searched for depends on whether the site is a network only when the domain has a path.
    const [networkFlags, found] = await Promise.all([
      this.#findNetwork(site, subSiteURLs),
      this.#findAddresses(site, oldDomain),
    ]);
    // Each sub-site has a path of its own, which stays.
    const domain = networkFlags ? oldDomain.replace(/\/.*/, "") : oldDomain;
    this.#found = domain === oldDomain ? found : await this.#findAddresses(site, domain);
    if (networkFlags) await this.#replaceInNetwork(site, domain, subSiteURLs, networkFlags);
    else await this.#replaceAddresses(site, oldDomain, newDomain, [`--url=${oldDomain}`]);
    await HooksMain.doActions("searchReplaceWPDatabase", { site, oldDomain, newDomain, subSiteURLs });
  }

  /** Does with one address what `run` has done with all in the database. */
  replaceAddress(address: string): string {
    const replaced = this.#moves.map((move) => replaceAddress(address, move));
    return replaced.find((each) => each !== address) ?? address;
  }

  async #findAddresses(site: Site, domain: string): Promise<FoundAddresses> {
    try {
      return await findAddresses(this.#services.siteDatabase, site, domain);
    } catch (error) {
      this.#logger.warn("The addresses in use were not found, so those in JSON stay as they are.", { error });
      return { forms: plainForms, hasLongerDomains: false };
    }
  }

  /** None when the site is no network. */
  async #findSubSiteURLs(site: Site): Promise<string[]> {
    const { siteDatabase } = this.#services;
    try {
      const table = quoteName(`${await siteDatabase.getTablePrefix(site)}blogs`);
      const rows = (await siteDatabase.runQuery(site, `SELECT domain, path FROM ${table}`)).split(/\r?\n/);
      return rows.filter(Boolean).map((row) => {
        const columns = row.split("\t").filter((column) => column !== "/");
        return `http://${columns.join("")}`;
      });
    } catch {
      return [];
    }
  }

  /** Gives what WP-CLI needs to work on all sites of a network, and nothing for a single site. */
  async #findNetwork(site: Site, [mainURL]: string[]): Promise<string[] | null> {
    const { wpCli } = this.#services;
    if (await wpCli.isMultisite(site)) return [];
    if (!mainURL) return null;
    // A move that was cut short may have left the old domain in the configuration. WordPress has no site there any more.
    const flags = [`--url=${mainURL}`];
    const answer = await wpCli.run(site, ["core", "is-installed", "--network", ...flags], { ignoreErrors: true });
    return answer === null ? null : flags;
  }

  async #replaceInNetwork(site: Site, oldDomain: string, subSiteURLs: string[], flags: string[]): Promise<void> {
    const { newDomain } = this.#options;
    // The main site is one of them.
    if (subSiteURLs.length === 0) throw new Error("The sites of this network could not be read.");
    const subSiteHosts = subSiteURLs.filter((url) => URL.canParse(url)).map((url) => url.split("/")[2]!);
    // They get their names last of all. When an earlier attempt has come that far, or one that has not is taken back, they
    // must not move once more. Links may still have the other names.
    const areRenamed = subSiteHosts.includes(newDomain) && !subSiteHosts.includes(oldDomain);
    const otherNames = subSiteHosts.map((host) => moveDomain(host, newDomain, oldDomain));
    // Several may share a domain.
    const hosts = new Set([
      oldDomain,
      ...(areRenamed ? otherNames.filter((host) => !subSiteHosts.includes(host)) : subSiteHosts),
    ]);
    const move = (host: string) => moveDomain(host, oldDomain, newDomain);
    const staying = [...hosts].filter((host) => move(host) === host);
    const taken = staying.find((host) => [...hosts].some((other) => other !== host && move(other) === host));
    // Nobody could tell the links of the two apart again.
    if (taken) throw new Error(`Another site of this network has the domain ${taken}.`);
    // A sub-site that has the name which another one gets has to move before it.
    const direction = newDomain.length > oldDomain.length ? -1 : 1;
    for (const host of [...hosts].sort((one, other) => direction * (one.length - other.length))) {
      await this.#replaceAddresses(site, host, move(host), flags);
    }
    if (!areRenamed) await this.#renameSubSites(site, oldDomain, newDomain);
  }

  /** With and without "www." before the domain, and by either protocol. */
  async #replaceAddresses(site: Site, oldHost: string, newHost: string, flags: string[]): Promise<void> {
    const move = { oldHost, newHost, desiredProtocol: this.#options.desiredProtocol };
    this.#moves.push(move);
    await replaceAddresses(this.#services.wpCli, site, this.#found, move, flags);
  }

  /** WordPress knows its sub-sites by their names. WP-CLI would also change others that only end in the same letters. */
  async #renameSubSites(site: Site, oldDomain: string, newDomain: string): Promise<void> {
    const { siteDatabase } = this.#services;
    const [oldEnd, newEnd] = [quoteText(oldDomain), quoteText(newDomain)];
    const prefix = await siteDatabase.getTablePrefix(site);
    const updates = ["site", "blogs"].map(
      (table) => `UPDATE ${quoteName(prefix + table)}
        SET domain = CONCAT(LEFT(domain, CHAR_LENGTH(domain) - CHAR_LENGTH(${oldEnd})), ${newEnd})
        WHERE RIGHT(CONCAT('.', domain), CHAR_LENGTH(${oldEnd}) + 1) = CONCAT('.', ${oldEnd})`,
    );
    await siteDatabase.runQuery(site, ["START TRANSACTION", ...updates, "COMMIT"].join(";\n"));
  }
}
