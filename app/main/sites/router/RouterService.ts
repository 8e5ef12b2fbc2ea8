import { createHash, type X509Certificate } from "node:crypto";
import { existsSync, mkdirSync, readdirSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { setImmediate } from "node:timers/promises";
import { readSettings, type RouterMode } from "../../../shared/constants/settings.ts";
import { isHostName } from "../../../shared/helpers/isHostName.ts";
import { routerIpcEvents } from "../../../shared/ipc/ipcEvents.ts";
import type { Logger } from "../../../shared/logging.ts";
import { Site } from "../../../shared/models/Site.ts";
import type { SiteBanner } from "../../../shared/types/SiteBanner.ts";
import { holdsContent } from "../../../node/files/holdsContent.ts";
import { KeyedLock } from "../../../node/KeyedLock.ts";
import { X509CertService } from "../certificates/X509CertService.ts";
import { captureException } from "../../platform/errorReporting/errorReportingClient.ts";
import { readHostsFile } from "../hostsFile/HostsFileService.ts";
import { hasHostsLines } from "../hostsFile/hostsBlock.ts";
import type { SitesFloor } from "../SitesFloor.ts";
import { doesNginxNeedBindCap, setNginxBindCap } from "./bindCapability.ts";
import { createRoute, getFurtherDomains } from "./createRoute.ts";
import { getListenAddresses } from "./listenAddresses.ts";
import { LaunchdRouter } from "./LaunchdRouter.ts";
import { OpenPorts, openPortsFolder } from "./OpenPorts.ts";
import { createRouterBanner, missingRights, routerBannerKey } from "./routerBanner.ts";
import { RouterPaths } from "./RouterPaths.ts";
import { RouterServer } from "./RouterServer.ts";

type Collaborators = Pick<
  SitesFloor,
  | "addIpcAsyncListener"
  | "browserManager"
  | "configTemplates"
  | "desktopShell"
  | "hostsFile"
  | "orvelLogger"
  | "sendIPCEvent"
  | "siteData"
  | "userData"
  | "vuzererorServices"
>;

/** Takes the place of a site where services and templates want one. */
const pseudoSite = new Site({ id: "router", services: {} });

/** Runs the web server that stands before all sites and sends the visitors of each domain to the right one. */
export class RouterService extends RouterPaths {
  readonly #services: Collaborators;
  readonly #logger: Logger;
  readonly #server: RouterServer;
  readonly #launchd: LaunchdRouter;
  readonly #openPorts: OpenPorts;
  readonly #turns = new KeyedLock();
  /** The restart that has not begun yet. Whoever asks meanwhile gets it too. */
  #nextRestart: { updateHosts: boolean; done?: Promise<void> } | undefined;
  /** Whoever has refused administrator rights is not asked again until they want it, or the application starts anew. */
  #rights: "asking" | "refused" | undefined;
  #isEnding = false;
  /** Windows ask for it, since most often no site's page is open when it begins. */
  #trouble: SiteBanner | null = null;

  constructor(services: Collaborators) {
    super();
    this.#services = services;
    this.#logger = services.orvelLogger.child({ thread: "main", class: "RouterService" });
    this.#launchd = new LaunchdRouter(services, this.#logger);
    this.#openPorts = new OpenPorts(services, this.#logger);
    this.#server = new RouterServer(
      {
        onTrouble: (standardError) => this.#showTrouble(standardError),
        onRecovery: () => this.clearRouterBanner(),
      },
      this.#logger,
    );
  }

  listen(): void {
    const { addIpcAsyncListener, browserManager, desktopShell, hostsFile, siteData } = this.#services;
    const { messages } = desktopShell;
    messages.on(routerIpcEvents.RESTART, (event, updateHosts?: boolean) => {
      // Only a window has a sender, and there somebody has pressed a button.
      if (event) this.#askAgain();
      void this.restart(updateHosts ?? true);
    });
    messages.on(routerIpcEvents.STOP, () => {
      this.stop().catch((error: unknown) => this.#logger.error("The router could not be stopped.", { error }));
    });
    this.#openPorts.listen();
    browserManager.followDetours((hostName) => {
      try {
        const site = Object.values(siteData.getSites()).find(({ domain }) => domain.toLowerCase() === hostName);
        return site && this.getDetour(site);
      } catch (error) {
        // Other pages open even while the list of sites is damaged.
        this.#logger.warn("The sites were not searched.", { error });
        return undefined;
      }
    });
    messages.on("setRoutingMode", (_event, mode: RouterMode) => this.setRoutingMode(mode));
    messages.on("useLocalhostRouting", () => this.setRoutingMode("localhost", true));
    addIpcAsyncListener(routerIpcEvents.DOES_SITE_NEED_HOSTS_UPDATE, async (site) => {
      // A restart that is still to come asks for an update too.
      await this.#nextRestart?.done;
      await hostsFile.settled();
      return this.doesSiteNeedHostsUpdate(site);
    });
    addIpcAsyncListener("routerService:getTrouble", () => this.#trouble);
    addIpcAsyncListener("hostsFile:update", async () => {
      // Whoever presses this button wants their domains to work, for which the router may lack rights too.
      this.#askAgain();
      await Promise.all([hostsFile.maybeUpdate(), this.restart(false)]);
    });
  }

  async onDestroy(): Promise<void> {
    this.#isEnding = true;
    await this.#server.stop();
  }

  /**
   * Done when all sites can be reached under their domains, as far as they run and without waiting for anybody's password.
   * Never fails: people see the trouble on the pages of all sites, which go on running on their own ports.
   */
  restart(updateHosts = true): Promise<void> {
    const next = (this.#nextRestart ??= { updateHosts });
    next.updateHosts ||= updateHosts;
    next.done ??= this.#turns.run("router", async () => {
      this.#nextRestart = undefined;
      try {
        await this.#restart(next.updateHosts);
      } catch (error) {
        this.#logger.error("The router could not start.", { error });
        this.#showTrouble();
      }
    });
    return next.done;
  }

  async #restart(updateHosts: boolean): Promise<void> {
    if (globalThis.localhostRouting || this.#isEnding) return;
    const { hostsFile, vuzererorServices } = this.#services;
    const nginxPath = vuzererorServices.getLatestVersion("nginx", pseudoSite)?.bin?.nginx;
    if (!nginxPath) {
      this.#logger.warn("Nginx service is not available yet. Skipping router restart.");
      return;
    }
    this.clearRouterBanner();
    // Nobody who waits for the router should have to wait for somebody's password.
    if (updateHosts) {
      hostsFile.maybeUpdate().catch((error: unknown) => this.#logger.error("No hosts update.", { error }));
    }
    for (const folder of ["logs", "temp"]) mkdirSync(join(RouterPaths.runPath, folder), { recursive: true });
    this.#openPorts.write();
    const fingerprint = await this.refresh();

    if (this.#launchd.useLaunchd) {
      this.#askForRights(() => this.#launchd.restartLaunchdDaemon(nginxPath));
      return;
    }
    const { ports } = getListenAddresses();
    if (this.#launchd.hasDaemon || (await doesNginxNeedBindCap(nginxPath, ports))) {
      this.#showTrouble(missingRights);
      this.#askForRights(async () => {
        await (this.#launchd.hasDaemon ? this.#launchd.unloadLaunchdDaemon() : setNginxBindCap(nginxPath));
        void this.restart(false);
      });
      return;
    }
    const mainFile = join(RouterPaths.confPath, "nginx.conf");
    if (!existsSync(mainFile)) throw new Error(`nginx.conf does not exist at ${mainFile}`);
    if (!this.#isEnding) await this.#server.use({ nginxPath, port: ports[0], fingerprint });
  }

  /** Beside everything else, since a prompt may stay open for long. */
  #askForRights(work: () => Promise<void>): void {
    if (this.#rights) return;
    this.#rights = "asking";
    work().then(
      () => {
        this.#rights = undefined;
      },
      (error: unknown) => {
        this.#rights = "refused";
        this.#logger.warn("The router has no administrator rights.", { error });
      },
    );
  }

  #askAgain(): void {
    if (this.#rights === "refused") this.#rights = undefined;
    this.#services.hostsFile.askAgain();
  }

  /** Brings the configuration up to date with all sites, running or not. Gives a word that changes with it. */
  async refresh(): Promise<string> {
    const { confPath, resourcesPath } = RouterPaths;
    mkdirSync(confPath, { recursive: true });
    /** By their names in lower case, since domains that differ only in case are one. */
    const routes = new Map<string, { file: string; content: string }>();
    const sites = Object.values(this.#services.siteData.getSites());
    for (const site of sites) {
      // Between two sites, windows get their answers.
      await setImmediate();
      try {
        const file = getRouteFile(site.domain);
        if (routes.has(file.toLowerCase())) throw new Error(`Another site has the domain ${site.domain}.`);
        routes.set(file.toLowerCase(), { file, content: this.add(site, sites) });
      } catch (error) {
        const eventId = captureException(error);
        this.#logger.warn("Unable to add site to router.", { siteId: site.id, error, eventId });
      }
    }
    const files = readdirSync(confPath).filter((file) => file.startsWith("route."));
    for (const file of files) {
      const current = routes.get(file.toLowerCase())?.file;
      // Where case does not count, the current file may still have the name of an earlier one.
      if (!current || (file !== current && files.includes(current))) rmSync(join(confPath, file));
    }

    const variables = { listen: getListenAddresses(), isRoot: process.getuid?.() === 0 };
    const fingerprint = createHash("sha256")
      .update(JSON.stringify([...routes, variables]))
      .digest("hex");
    await this.#services.configTemplates.compileConfigTemplates(
      pseudoSite,
      join(resourcesPath, "router-config"),
      confPath,
      { ...variables, fingerprint },
    );
    return fingerprint;
  }

  /** The running server learns of it at the next restart. Gives a word that changes with what the server has to know. */
  add(site: Site, sites = Object.values(this.#services.siteData.getSites())): string {
    const { domain, frontendPort } = site;
    if (!domain) throw new Error("Domain must be provided to add entry to Orvel router.");
    if (!isHostName(domain)) throw new Error(`"${domain}" can't be the domain of a site.`);
    if (!Number.isInteger(frontendPort)) throw new Error("HTTP port must be provided to add entry to Orvel router.");
    const certificate = this.#getCertificate(site);
    const route = createRoute(site, {
      port: frontendPort!,
      // On an old macOS the router belongs to the system, and can't look into the user's folders.
      openPortsFolder: this.#launchd.useLaunchd ? undefined : openPortsFolder,
      hasCertificate: certificate !== null,
      furtherDomains: getFurtherDomains(site, sites),
    });
    const path = join(RouterPaths.confPath, getRouteFile(domain));
    if (!holdsContent(path, route)) writeFileSync(path, route);
    return createHash("sha256").update(`${route}${certificate?.fingerprint256}`).digest("hex");
  }

  /** Without one, the site can still be reached over HTTP. */
  #getCertificate(site: Site): X509Certificate | null {
    try {
      return X509CertService.generateSiteCert(site);
    } catch (error) {
      this.#logger.warn("This site has no certificate.", { domain: site.domain, error });
      return null;
    }
  }

  remove(domain: string): void {
    if (!domain) throw new Error("Domain must be provided to remove router entry.");
    if (isHostName(domain)) rmSync(join(RouterPaths.confPath, getRouteFile(domain)), { force: true });
  }

  /** After the restart that is going on, if there is one. */
  async stop(): Promise<void> {
    // Whoever asks for a restart from now on wants it after this.
    this.#nextRestart = undefined;
    await this.#turns.run("router", () => this.#server.stop());
  }

  /** Everyone follows the new mode at once. `changeDomain` also takes the chosen site along to its new address. */
  setRoutingMode(mode: RouterMode, changeDomain = false): void {
    const { sendIPCEvent, userData } = this.#services;
    globalThis.localhostRouting = mode === "localhost";
    userData.set("router", { ...readSettings(userData, "router"), mode });
    sendIPCEvent("router:setMode", mode);
    if (globalThis.localhostRouting) {
      this.clearRouterBanner();
      sendIPCEvent(routerIpcEvents.STOP);
    } else {
      sendIPCEvent(routerIpcEvents.RESTART);
    }
    if (changeDomain) sendIPCEvent("changeSiteDomainToHost");
  }

  /** Where a running site answers as long as its domain does not lead to it. */
  getDetour(site: Site): string | undefined {
    if (globalThis.localhostRouting || !site.frontendPort) return undefined;
    const isOpen = !this.#trouble && !this.doesSiteNeedHostsUpdate(site);
    return isOpen ? undefined : `http://localhost:${site.frontendPort}`;
  }

  doesSiteNeedHostsUpdate({ domain }: Partial<Pick<Site, "domain">>): boolean {
    try {
      return !hasHostsLines(readHostsFile(), String(domain));
    } catch {
      // Nobody can read the file, so browsers find no site in it either.
      return true;
    }
  }

  /** What nginx has said while it was being stopped comes too late. */
  #showTrouble(standardError = ""): void {
    if (globalThis.localhostRouting) return;
    this.#trouble = createRouterBanner(standardError);
    this.#services.sendIPCEvent("showSiteBanner", this.#trouble);
  }

  clearRouterBanner(): void {
    this.#trouble = null;
    this.#services.sendIPCEvent("clearSiteBanner", routerBannerKey);
  }
}

function getRouteFile(domain: string): string {
  return `route.${domain}.conf`;
}
