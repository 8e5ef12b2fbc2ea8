/** The order in which the services begin to listen. Not all of them exist yet. */
const startOrder = [
  "wordpressAPIService",
  "adminer",
  "addonInstaller",
  "addSite",
  "analyticsV2",
  "appMenu",
  "appState",
  "blueprints",
  "browserManager",
  "capi",
  "capiPolling",
  "changeSiteDomain",
  "cloneSite",
  "connectHistory",
  "connectManifestTarnwell",
  "connectManifestVel",
  "deleteSite",
  "downloader",
  "errorHandler",
  "exportSite",
  "featureFlags",
  "tarnwellAPI",
  "tarnwellPull",
  "tarnwellPush",
  "importSite",
  "importAnalyzerService",
  "jobs",
  "vuzererorServices",
  "vuzererorServicesUpdater",
  "liveLinks",
  "orvelHubAPI",
  "orvelHubOAuth",
  "multiSite",
  "oneClickAdmin",
  "vsCode",
  "router",
  "rsync",
  "siteData",
  "siteDatabase",
  "siteProcessManager",
  "siteProvisioner",
  "siteShellEntry",
  "sitesOrganization",
  "sshKey",
  "support",
  "updater",
  "userEvent",
  "workspaceCache",
  "windowFiles",
  "wpCli",
  "velOAuth",
  "velPull",
  "velPush",
  "x509Cert",
  "dropbox",
  "googleDrive",
  "backupService",
];

/** Starts the services: each is built at its turn, unless an earlier one needed it, and then listens. */
export class AppEvent {
  readonly #services: Partial<Record<string, { listen(): void }>>;

  constructor(services: object) {
    this.#services = services as Partial<Record<string, { listen(): void }>>;
  }

  listen(): void {
    for (const name of startOrder) {
      try {
        this.#services[name]?.listen();
      } catch (error) {
        throw new Error(`The service ${name} could not start: ${String(error)}`, { cause: error });
      }
    }
  }
}
