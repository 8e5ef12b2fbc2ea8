import { action, compareStructural, computed, makeObservable, observableRef, reaction } from "mobx";
import type { SiteStatus } from "../../shared/constants/siteStatuses.ts";
import { sendIPCEvent } from "../../shared/ipc/sendIPCEvent.ts";
import { getLogger } from "../../shared/logging.ts";
import type { AppState } from "../../shared/types/AppState.ts";
import { ipcAsync } from "../_helpers/ipcAsync.ts";
import { onIPCEvent } from "../_helpers/onIPCEvent.ts";
import { orvelHistory } from "../_helpers/orvelHistory.ts";
import { pageContext } from "../_helpers/pageContext.ts";
import { SiteData } from "../_helpers/SiteData.ts";
import { firstStores } from "../_stores/firstStores.ts";

const { $sites } = firstStores;
const logger = getLogger({ class: "AppStore" });

/** The main window's application state: what it shares with the main process, and the selected sites. */
export class AppStore {
  /** By site id, like the statuses. */
  sites = SiteData.getSites();
  siteStatuses: AppState["siteStatuses"];
  selectedSites: readonly string[];
  addonState: Pick<AppState, "addons" | "enabledAddons" | "loadedAddons" | "addonStatuses" | "updatedAddons">;

  constructor() {
    const { siteStatuses, selectedSites, ...addonState } = pageContext.appState;
    this.siteStatuses = siteStatuses;
    this.selectedSites = selectedSites;
    this.addonState = addonState;
    makeObservable(this, {
      sites: observableRef,
      siteStatuses: observableRef,
      selectedSites: observableRef,
      addonState: observableRef,
      addonsContext: computed,
      refreshSites: action,
      setSiteStatus: action,
      replaceSiteStatuses: action,
      mergeState: action,
      selectSite: action,
      selectSites: action,
      unselectSite: action,
      unselectAllSites: action,
    });
    // After a reload of the page, running sites must show as running right away.
    $sites.setSiteStatuses(siteStatuses);
    this.#followMainProcess();
    this.#tellMainProcess();
  }

  /** The value of `AddonsContext`. */
  get addonsContext() {
    const { addons, enabledAddons, loadedAddons, addonStatuses, updatedAddons } = this.addonState;
    const visibleAddons = addons.filter(({ orvel }) => !(orvel as { hidden?: boolean } | undefined)?.hidden);
    return { addons, visibleAddons, enabledAddons, loadedAddons, addonStatuses, updatedAddons };
  }

  readonly refreshSites = (): void => {
    const sites = SiteData.getSites();
    const gone = Object.keys(this.sites).filter((siteId) => !Object.hasOwn(sites, siteId));
    this.sites = sites;
    if (gone.length > 0) {
      this.selectedSites = this.selectedSites.filter((siteId) => !gone.includes(siteId));
      const statuses = Object.entries(this.siteStatuses).filter(([siteId]) => !gone.includes(siteId));
      this.siteStatuses = Object.fromEntries(statuses);
    }

    const [, shownSite] = /^\/main\/site-info\/([^/]+)/.exec(orvelHistory.location.pathname) ?? [];
    if (shownSite === undefined || Object.hasOwn(sites, shownSite)) return;
    logger.debug("Site doesn't exist. Going to main.");
    orvelHistory.push("/main");
  };

  readonly setSiteStatus = (siteId: string, status: SiteStatus): void => {
    const { [siteId]: _known, ...others } = this.siteStatuses;
    const isKnownSite = Object.hasOwn(this.sites, siteId);
    this.siteStatuses = isKnownSite ? { ...others, [siteId]: status } : others;
    if (isKnownSite) $sites.setSiteStatuses({ [siteId]: status });
  };

  readonly replaceSiteStatuses = (siteStatuses: AppState["siteStatuses"]): void => {
    this.siteStatuses = siteStatuses;
    $sites.setSiteStatuses(siteStatuses);
  };

  readonly mergeState = ({ siteStatuses, selectedSites, ...addonState }: Partial<AppState>): void => {
    if (siteStatuses) this.replaceSiteStatuses(siteStatuses);
    if (selectedSites) this.selectedSites = selectedSites;
    this.addonState = { ...this.addonState, ...addonState };
  };

  /**
   * Adds a site to the selection, or makes it the only one if `replace` is set. A single selected site opens its page.
   */
  readonly selectSite = (siteId: string, goToRoute: boolean | null = true, replace: boolean | null = false): void => {
    const others = replace ? [] : this.selectedSites;
    this.selectedSites = others.includes(siteId) ? others : [...others, siteId];
    if (goToRoute !== false) this.#showSingleSite();
  };

  readonly selectSites = (siteIds: readonly string[]): void => {
    this.selectedSites = siteIds;
    this.#showSingleSite();
  };

  readonly unselectSite = (siteId: string): void => {
    if (!this.selectedSites.includes(siteId)) return;
    this.selectedSites = this.selectedSites.filter((id) => id !== siteId);
    // A deletion may end while the user is setting up the next site.
    if (/^\/main\/(create|import)-site/.test(orvelHistory.location.pathname)) return;
    if (this.selectedSites.length === 0) orvelHistory.push("/main");
    else this.#showSingleSite();
  };

  readonly unselectAllSites = (): void => {
    this.selectedSites = [];
    if (orvelHistory.location.pathname.startsWith("/main/site-info")) orvelHistory.push("/main");
  };

  #showSingleSite(): void {
    const [siteId, ...others] = this.selectedSites;
    const route = `/main/site-info/${siteId}`;
    if (siteId !== undefined && others.length === 0 && orvelHistory.location.pathname !== route) {
      orvelHistory.push(route);
    }
  }

  #followMainProcess(): void {
    onIPCEvent("refreshSites", this.refreshSites);
    onIPCEvent("updateSiteStatus", this.setSiteStatus);
    onIPCEvent("refreshSiteStatuses", () => {
      ipcAsync("getSiteStatuses").then(this.replaceSiteStatuses).catch(reportError);
    });
    onIPCEvent("appStateService:updated", this.mergeState);
    onIPCEvent("selectSite", this.selectSite);
    onIPCEvent("unselectSite", this.unselectSite);
    onIPCEvent("unselectAllSites", this.unselectAllSites);
  }

  /** The state of add-ons comes from the main process, so only the rest is sent back, and only when it has changed. */
  #tellMainProcess(): void {
    const send = (changes: Partial<AppState>) => sendIPCEvent("appStateService:setState", changes);
    reaction(
      () => this.selectedSites,
      (selectedSites) => send({ selectedSites: [...selectedSites] }),
      { equals: compareStructural },
    );
    reaction(
      () => this.siteStatuses,
      (siteStatuses) => send({ siteStatuses }),
      { equals: compareStructural },
    );
  }
}
