import { isHostName } from "../../../shared/helpers/isHostName.ts";
import { HookError, HooksMain } from "../../../shared/hooks/HooksMain.ts";
import { routerIpcEvents } from "../../../shared/ipc/ipcEvents.ts";
import type { IpcEvents } from "../../../shared/ipc/messages.ts";
import type { Logger } from "../../../shared/logging.ts";
import type { Site } from "../../../shared/models/Site.ts";
import type { SiteJSON } from "../../../shared/types/SiteJSON.ts";
import { describeReason } from "../../../node/describeReason.ts";
import { X509CertService } from "../certificates/X509CertService.ts";
import type { SitesFloor } from "../SitesFloor.ts";
import { quoteName, quoteText } from "../siteDatabase/quoteSql.ts";
import { findSite } from "../registry/findSite.ts";
import { UnfinishedWork } from "../registry/UnfinishedWork.ts";
import type { Protocol } from "./addressForms.ts";
import { findAddresses } from "./findAddresses.ts";
import { editHtaccess } from "../wordpress/editHtaccess.ts";
import { findWpConfig } from "../wordpress/findWpConfig.ts";
import { moveAddress } from "./moveDomain.ts";
import { moveOwnNames } from "./ownNames.ts";
import { replaceOwnPort } from "./replaceOwnPort.ts";
import { SearchReplacerWPConfigDomain } from "./SearchReplacerWPConfigDomain.ts";
import { SearchReplacerWPDatabaseDomain } from "./SearchReplacerWPDatabaseDomain.ts";

type Collaborators = Pick<
  SitesFloor,
  | "addIpcAsyncListener"
  | "appState"
  | "desktopShell"
  | "errorHandler"
  | "orvelLogger"
  | "sendIPCEvent"
  | "siteData"
  | "siteDatabase"
  | "siteProcessManager"
  | "siteProgress"
  | "siteQueue"
  | "userData"
  | "wpCli"
>;

/** Domains, or localhost with a port, without protocol and trailing slash. */
export interface DomainPair {
  old: string;
  new: string;
}

interface MoveOptions {
  silent: boolean;
  updateSite: boolean;
  desiredProtocol?: Protocol | undefined;
}

/** The options in which WordPress keeps where it is. */
const addressNames = ["home", "siteurl"] as const;
type AddressName = (typeof addressNames)[number];

interface StoredAddresses extends Record<AddressName, string> {
  site: Site;
  tablePrefix: string;
  siteDatabase: Pick<SitesFloor["siteDatabase"], "runQuery">;
}

/** Moves sites from one domain to another. */
export class ChangeSiteDomainService {
  readonly #services: Collaborators;
  readonly #logger: Logger;
  /** The sites whose content may name another address than theirs, with both domains of the move if they are known. */
  readonly #unfinished: UnfinishedWork<DomainPair | true>;

  constructor(services: Collaborators) {
    this.#services = services;
    this.#logger = services.orvelLogger.child({ thread: "main", class: "ChangeSiteDomainService" });
    this.#unfinished = new UnfinishedWork(services, "unfinished-moves");
  }

  listen(): void {
    const { addIpcAsyncListener, desktopShell, siteData } = this.#services;
    const { messages } = desktopShell;
    addIpcAsyncListener("siteDomain:isAtHost", ({ id }) => this.isAtHost(findSite(siteData, id)));
    messages.on("changeSiteDomain", (_event, ...request: IpcEvents["changeSiteDomain"]) => {
      void this.#changeForUser(...request);
    });
    messages.on("changeSiteDomainToHost", (_event, site?: Pick<Site, "id"> | null) => {
      void this.#changeToHostForUser(site?.id ?? this.getSelectedSite()?.id);
    });
    messages.on("siteStarted", (_event, { id }: Pick<Site, "id">) => void this.#finishMove(id));
    HooksMain.addAction("siteDeleted", (siteId) => this.#unfinished.forget(siteId));
  }

  /**
   * Done when the site's WordPress has moved too. `site` takes the new domain, also when it is not stored. After a
   * failure the site has its old domain, so that a second try finds what the first one has left.
   */
  async change(
    site: Site,
    domains: DomainPair,
    silent = false,
    updateSite = true,
    desiredProtocol?: Protocol,
  ): Promise<void> {
    await this.#showProgress(site, silent, async () => {
      // With a protocol, addresses that have the right domain may still have to change.
      if (domains.old === domains.new && !desiredProtocol) return;
      await this.#move(site, domains, { silent, updateSite, desiredProtocol });
    });
  }

  /**
   * Moves the addresses that WordPress has stored to the host under which the site answers, and also those with `oldHost`,
   * which it may no longer have stored.
   */
  async changeSiteDomainToHost(givenSite?: Site | null, oldHost?: string): Promise<void> {
    const site = givenSite ?? this.getSelectedSite();
    if (!site) return;
    await this.#showProgress(site, false, async () => {
      // Whatever ends this early, the site's next start takes it up again. Until then its WordPress is another site's.
      if (oldHost) this.#unfinished.note(site.id, { old: oldHost, new: site.host });
      else if (!this.#unfinished.get(site.id)) this.#unfinished.note(site.id, true);
      if (findWpConfig(site)) await this.#moveToHost(site);
      this.#unfinished.forget(site.id);
    });
  }

  /** Whether `changeSiteDomainToHost` would find nothing to move. */
  async isAtHost(site: Site): Promise<boolean> {
    if (!findWpConfig(site)) return true;
    return (await this.#findWrongPlaces(await this.#readAddresses(site))).size === 0;
  }

  /** With one, WordPress would put together addresses with two slashes. */
  async removeTrailingSlashFromHomeAndSiteurl(stored: StoredAddresses): Promise<void> {
    if (addressNames.some((name) => stored[name].endsWith("/"))) {
      await writeAddresses(stored, (address) => address.replace(/\/$/, ""));
    }
  }

  /** Certificates are for domains, so at localhost there is none. */
  requiresProtocolChange(url: string): boolean {
    return Boolean(globalThis.localhostRouting) && !url.startsWith("http:");
  }

  /** The one that the main window shows, if it runs. */
  getSelectedSite(): Site | null {
    const { appState, siteData, siteProcessManager } = this.#services;
    const [siteId] = appState.getState().selectedSites;
    const site = siteId ? siteData.getSite(siteId) : null;
    return site && siteProcessManager.hasRunningProcess(site) ? site : null;
  }

  async #changeForUser(...[{ id }, domains, silent, updateSite]: IpcEvents["changeSiteDomain"]): Promise<void> {
    const { errorHandler, siteData, siteProcessManager, siteQueue } = this.#services;
    try {
      await siteQueue.run(id, async () => {
        const site = findSite(siteData, id);
        if (!isHostName(domains.new)) throw new Error(`"${domains.new}" can't be the domain of a site.`);
        if (globalThis.localhostRouting) throw new Error('Domains only change in the router mode "Site domains".');
        if (!siteProcessManager.hasRunningProcess(site)) {
          throw new Error("The site has to run, since the addresses in its database change too.");
        }
        await this.#showProgress(site, silent ?? false, async () => {
          // Another move could not tell any more what an earlier one has left at which domain.
          if (this.#unfinished.get(id)) await this.changeSiteDomainToHost(site);
          // What has been on the screen for a while may name an earlier one.
          const ownDomains = { old: site.domain, new: domains.new };
          if (ownDomains.old === ownDomains.new) return;
          // What names the old domain moves with the rest.
          await replaceOwnPort(this.#services, site);
          await this.#move(site, ownDomains, { silent: silent ?? false, updateSite: updateSite ?? true });
        });
      });
    } catch (error) {
      const site = siteData.getSite(id);
      const outcome = site ? `\n\nThe domain of "${site.name}" is ${site.domain}.` : "";
      const rest = this.#unfinished.get(id)
        ? `\n\nSome of its links may lead to ${domains.new} until Orvel has put them right, when the site starts next.`
        : "";
      errorHandler.tell({
        title: "Uh-oh! Unable to change site domain.",
        text: describeReason(error) + outcome + rest,
        error,
      });
    }
  }

  async #changeToHostForUser(siteId: string | undefined): Promise<void> {
    if (!siteId) return;
    try {
      await this.#changeToHostInTurn(siteId);
    } catch (error) {
      this.#services.errorHandler.tell({ title: "Uh-oh! Unable to change site domain to host.", error });
    }
  }

  /**
   * Takes up a move that the end of the application has cut short, and takes back one that has failed. A failure leaves it
   * to the site's next start.
   */
  async #finishMove(siteId: string): Promise<void> {
    try {
      await this.#changeToHostInTurn(siteId, () => this.#unfinished.get(siteId) !== undefined);
    } catch (error) {
      this.#services.errorHandler.tell({
        title: "Uh-oh! Unable to finish the change of a site domain.",
        text: `${describeReason(error)}\n\nOrvel tries again when the site starts next.`,
        error,
      });
    }
  }

  async #changeToHostInTurn(siteId: string, isWanted = () => true): Promise<void> {
    const { siteData, siteProcessManager, siteQueue } = this.#services;
    await siteQueue.run(siteId, async () => {
      // While it waited for its turn, the site may have moved, stopped or gone.
      const site = siteData.getSite(siteId);
      if (site && siteProcessManager.hasRunningProcess(site) && isWanted()) await this.changeSiteDomainToHost(site);
    });
  }

  async #moveToHost(site: Site): Promise<void> {
    const stored = await this.#readAddresses(site);
    for (const name of addressNames) {
      if (URL.parse(stored[name])?.host) continue;
      throw new Error(
        `WP-CLI is not returning a valid '${name}' option from WordPress. Please verify that there are not any PHP errors on the site.`,
      );
    }
    await this.removeTrailingSlashFromHomeAndSiteurl(stored);

    const desiredProtocol = globalThis.localhostRouting ? "http" : undefined;
    // Most often all have the same host, whose addresses all move at once.
    const oldHosts = await this.#findWrongPlaces(stored);
    const move = this.#unfinished.get(site.id);
    // Either of them may be the site's own by now.
    if (typeof move === "object") for (const host of [move.old, move.new]) if (host !== site.host) oldHosts.add(host);
    for (const old of oldHosts) await this.change(site, { old, new: site.host }, true, false, desiredProtocol);
    if (oldHosts.size > 0) this.#services.sendIPCEvent(routerIpcEvents.RESTART, true);
  }

  /** Where WordPress takes the site to be, apart from where it is. */
  async #findWrongPlaces(stored: StoredAddresses): Promise<Set<string>> {
    const { site, home, siteurl } = stored;
    const wrongAddresses = [home, siteurl].filter(
      (address) => address && (getPlace(address, site) !== site.host || this.requiresProtocolChange(address)),
    );
    const networkHosts = (await this.#readNetworkHosts(stored)).filter((host) => host && host !== site.host);
    return new Set([...wrongAddresses.map((address) => getPlace(address, site)), ...networkHosts]);
  }

  /** A network knows its main site by two more names. Other sites have none. */
  async #readNetworkHosts({ site, tablePrefix, siteDatabase }: StoredAddresses): Promise<string[]> {
    const read = (table: string) =>
      siteDatabase.runQuery(site, `SELECT domain FROM ${quoteName(tablePrefix + table)} LIMIT 1`);
    // WP-CLI takes much longer than the database, where most sites don't even have these tables.
    const hosts = await Promise.all([read("blogs"), read("site")]).catch(() => []);
    return hosts.some(Boolean) && (await this.#services.wpCli.isMultisite(site)) ? hosts : [];
  }

  async #move(site: Site, domains: DomainPair, options: MoveOptions): Promise<void> {
    const { sendIPCEvent, siteData } = this.#services;
    const { domain, multiSiteDomains } = site;
    const movedDomains = multiSiteDomains?.map((address) => moveAddress(address, domains.old, domains.new));
    const isStored = options.updateSite && !globalThis.localhostRouting;
    const startMs = performance.now();
    const setDomain = (members: Pick<SiteJSON, "domain" | "multiSiteDomains">) => {
      // Fails when another site has the domain.
      if (isStored) siteData.updateSite(site.id, members);
      Object.assign(site, members);
      sendIPCEvent(routerIpcEvents.RESTART, !options.silent);
    };

    // An earlier move that is still unfinished stays noted, since this one does not end it.
    const isNoted = options.updateSite && !this.#unfinished.get(site.id);
    if (isNoted) this.#unfinished.note(site.id, domains);
    try {
      setDomain({ domain: domains.new, multiSiteDomains: movedDomains });
    } catch (error) {
      if (isNoted) this.#unfinished.forget(site.id);
      throw error;
    }
    const results = await Promise.allSettled([
      this.#moveContent(site, domains, options.desiredProtocol),
      HooksMain.doActions("changeSiteDomain", site, domains.old, domains.new),
    ]);
    const failures = results.flatMap((result) => (result.status === "rejected" ? [result.reason as unknown] : []));
    // An add-on that fails does not hold the site back.
    const ownFailure = failures.find((error) => !(error instanceof HookError));
    if (ownFailure) {
      // What the end of the application cuts short is finished at the site's next start.
      if (!globalThis.quitFlags.willQuitApp) {
        setDomain({ domain, multiSiteDomains });
        if (isNoted && !(await this.#mayName(site, domains.new))) this.#unfinished.forget(site.id);
      }
      throw ownFailure;
    }
    if (isNoted) this.#unfinished.forget(site.id);
    const durationMs = Math.round(performance.now() - startMs);
    this.#logger.info("A site has moved.", { siteId: site.id, ...domains, durationMs });
    if (isStored) {
      X509CertService.removeSiteCert(domains.old);
      sendIPCEvent("siteCertTrusted", site, false);
    }
    // The site itself has moved. Whoever starts, restores or copies it would undo that after a failure.
    for (const error of failures) {
      const text = `${describeReason(error)}\n\nThe domain of "${site.name}" is ${site.domain}.`;
      this.#services.errorHandler.tell({ title: "Uh-oh! An add-on has failed.", text, error });
    }
  }

  /** Also true when the database doesn't answer any more. */
  async #mayName(site: Site, domain: string): Promise<boolean> {
    const search = findAddresses(this.#services.siteDatabase, site, domain);
    return await search.then(
      ({ forms }) => forms.length > 0,
      () => true,
    );
  }

  async #moveContent(site: Site, domains: DomainPair, desiredProtocol?: Protocol): Promise<void> {
    if (!findWpConfig(site)) return;
    await this.#services.siteDatabase.waitForDB(site);
    // Before WordPress is installed there are none.
    const stored = await this.#readAddresses(site).catch(() => null);
    const change = { site, oldDomain: domains.old, newDomain: domains.new, desiredProtocol };
    const database = new SearchReplacerWPDatabaseDomain(this.#services, change);
    const write = async (edit: (address: string) => string) => stored && (await writeAddresses(stored, edit));
    let addonFailure: unknown;
    try {
      // The search passes over capitals, so these two move last. Until then they tell where the rest comes from.
      await write((address) => address.replace(/^https?/, (protocol) => protocol.toUpperCase()));
      // In this order, since WP-CLI does not work while the configuration names a domain that the database lacks.
      await database.run().catch((error: unknown) => {
        if (!(error instanceof HookError)) throw error;
        addonFailure = error;
      });
      await new SearchReplacerWPConfigDomain(change).run();
      await editHtaccess(site, (rules) => moveOwnNames(rules, domains.old, domains.new));
      await write((address) => database.replaceAddress(address));
    } catch (error) {
      // Whatever has moved already, with these WordPress answers where it did, and a second try finds it there.
      await write((address) => address).catch(() => {});
      throw error;
    }
    if (addonFailure) throw addonFailure;
  }

  async #readAddresses(site: Site): Promise<StoredAddresses> {
    const { siteDatabase } = this.#services;
    const tablePrefix = await siteDatabase.getTablePrefix(site);
    const table = quoteName(`${tablePrefix}options`);
    const read = async (name: AddressName) => {
      const query = `SELECT option_value FROM ${table} WHERE option_name = '${name}' LIMIT 1`;
      // A move that was cut short has left capitals.
      return (await siteDatabase.runQuery(site, query)).replace(/^https?/i, (protocol) => protocol.toLowerCase());
    };
    const [home, siteurl] = await Promise.all([read("home"), read("siteurl")]);
    return { site, tablePrefix, siteDatabase, home, siteurl };
  }

  /** In the site's turn. Unless it is silent, the window looks again afterwards whether the site's addresses are right. */
  async #showProgress({ id }: Site, silent: boolean, task: () => Promise<void>): Promise<void> {
    const { sendIPCEvent, siteProgress, siteQueue } = this.#services;
    try {
      await siteQueue.run(id, () => siteProgress.during(id, "provisioning", "Changing Site Domain", task));
    } finally {
      if (!silent) sendIPCEvent("refreshTroubleshootingBar");
    }
  }
}

async function writeAddresses(stored: StoredAddresses, edit: (address: string) => string): Promise<void> {
  const { site, tablePrefix, siteDatabase } = stored;
  const table = quoteName(`${tablePrefix}options`);
  const updates = addressNames.map(
    (name) => `UPDATE ${table} SET option_value = ${quoteText(edit(stored[name]))} WHERE option_name = '${name}'`,
  );
  await siteDatabase.runQuery(site, updates.join(";\n"));
}

/** Below the site's own host this is the host alone: WordPress may have a folder for itself, and stays in it. */
function getPlace(address: string, { host }: Site): string {
  const place = address.replace(/^https?:\/\//, "").replace(/\/$/, "");
  return place.startsWith(`${host}/`) ? host : place;
}
