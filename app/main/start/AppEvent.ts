/*
 * Starts the app's services one after another, in the order of a fixed list. The list's type is
 * derived from `Services`, so it has to name exactly those that have a `listen` method. `AppEvent`
 * looks up each name on the object it is given, which may create the service at that moment, and
 * the first error ends the start.
 */
import type { Services } from "./Services.ts";

/**
 * Maps each service's name to itself if the service can listen and otherwise to `never`, then
 * joins the results into one union. `appEvent` is left out, as it is the one that starts the
 * others.
 */
type ListeningService = {
  [Name in Exclude<keyof Services, "appEvent">]: Services[Name] extends { listen(): unknown } ? Name : never;
}[Exclude<keyof Services, "appEvent">];

/** The order in which the services start listening. The compiler reports a service that is missing here. */
const startOrder: Record<ListeningService, true> = {
  wordpressAPIService: true,
  adminer: true,
  addonDevelopment: true,
  addonInstaller: true,
  addSite: true,
  analyticsV2: true,
  appMenu: true,
  appState: true,
  blueprints: true,
  browserManager: true,
  capi: true,
  capiPolling: true,
  changeSiteDomain: true,
  cloneSite: true,
  connectHistory: true,
  connectManifestTarnwell: true,
  connectManifestVel: true,
  deleteSite: true,
  downloader: true,
  errorHandler: true,
  exportSite: true,
  featureFlags: true,
  firstPull: true,
  tarnwellAPI: true,
  tarnwellPull: true,
  tarnwellPush: true,
  importSite: true,
  importAnalyzerService: true,
  jobs: true,
  vuzererorServices: true,
  vuzererorServicesUpdater: true,
  liveLinks: true,
  orvelHubAPI: true,
  orvelHubOAuth: true,
  multiSite: true,
  oneClickAdmin: true,
  vsCode: true,
  router: true,
  rsync: true,
  siteData: true,
  siteDatabase: true,
  siteProcessManager: true,
  siteProvisioner: true,
  siteShellEntry: true,
  sitesOrganization: true,
  sshKey: true,
  support: true,
  supportFeeds: true,
  updater: true,
  userEvent: true,
  workspaceCache: true,
  addonWatch: true,
  windowAddons: true,
  windowFiles: true,
  wpCli: true,
  velOAuth: true,
  velConnectBase: true,
  velPull: true,
  velPush: true,
  x509Cert: true,
  dropbox: true,
  googleDrive: true,
  backupService: true,
};

/** Starts the services in this order. Creates each one first, unless an earlier service already needed it. */
export class AppEvent {
  /**
   * Partial, because a name in the list may be absent from the object, as in tests.
   */
  readonly #services: Partial<Record<string, { listen(): void }>>;

  constructor(services: object) {
    this.#services = services as Partial<Record<string, { listen(): void }>>;
  }

  listen(): void {
    // Object keys that don't look like whole numbers keep the order in which they are written, so
    // moving a line in the list changes the start.
    for (const name of Object.keys(startOrder)) {
      try {
        // Reading the property is what builds a service behind a getter, so it belongs inside the
        // `try`: errors from building are named like those from listening.
        this.#services[name]?.listen();
      } catch (error) {
        // Services further down the list are not started after this. The original error stays
        // available as the cause.
        throw new Error(`The service ${name} could not start: ${String(error)}`, { cause: error });
      }
    }
  }
}
