import { createPrivateKey, X509Certificate } from "node:crypto";
import { mkdirSync, readFileSync, rmSync } from "node:fs";
import { join } from "node:path";
import { ORVELWP_LINKS } from "../../../shared/constants/links.ts";
import { isHostName } from "../../../shared/helpers/isHostName.ts";
import { Site } from "../../../shared/models/Site.ts";
import { processContext } from "../../../shared/processContext.ts";
import { ExecError, execOutputs } from "../../../node/commands/execPromise.ts";
import { sudo } from "../../../node/elevation/sudo.ts";
import { orvelLogger } from "../../../node/orvelLogger.ts";
import { showNotification } from "../../platform/messages/showNotification.ts";
import { replaceFile } from "../../../node/files/replaceFile.ts";
import { writeSecureFile } from "../../../node/files/writeSecureFile.ts";
import { RouterPaths } from "../router/RouterPaths.ts";
import type { SitesFloor } from "../SitesFloor.ts";
import { listBrowserTrustCommands } from "./browserTrust.ts";
import { createCertificate } from "./createCertificate.ts";
import { isTrustedBySystem, linuxStores, listTrustCommands } from "./systemTrust.ts";

type Collaborators = Pick<SitesFloor, "addIpcAsyncListener" | "analyticsV2" | "sendIPCEvent">;

type SiteDomain = Pick<Site, "domain">;

const logger = orvelLogger.child({ thread: "main", class: "X509CertService" });
/** When a browser has locked its file, the command would wait for ever. */
const browserTimeLimitMs = 10_000;

/** Gives each site a certificate for its domain and all below it, and makes this machine trust it. */
export class X509CertService {
  readonly #services: Collaborators;
  readonly #stores: typeof linuxStores;

  constructor(services: Collaborators, stores = linuxStores) {
    this.#services = services;
    this.#stores = stores;
  }

  listen(): void {
    const { addIpcAsyncListener } = this.#services;
    addIpcAsyncListener("trustSiteCert", (site) => this.trustCert(new Site(site)));
    addIpcAsyncListener("siteCertTrustStatus", (site) => this.certificateTrustStatus(new Site(site)));
  }

  /**
   * Gives the site's certificate. A new one is made when there is none that a server could use: with half a pair, or
   * with a key that does not fit, nginx would not start for any site.
   */
  static generateSiteCert({ domain }: SiteDomain, force = false): X509Certificate {
    const stored = force ? null : readPair(domain);
    if (stored) {
      logger.debug(`${domain}.key already exists. Skipping certificate creation.`);
      return stored;
    }
    this.generateCert([domain, `*.${domain}`], RouterPaths.certPaths);
    return new X509Certificate(readFileSync(this.getSiteCertPath({ domain })));
  }

  /** The files are named after the first host name. Gives their paths. */
  static generateCert(hostNames: [string, ...string[]], folder: string): string[] {
    const { certificatePath, keyPath } = getPaths(hostNames[0], folder);
    const { certificate, key } = createCertificate(hostNames);
    mkdirSync(folder, { recursive: true });
    writeSecureFile(keyPath, key);
    replaceFile(certificatePath, certificate);
    return [certificatePath, keyPath];
  }

  /** A site that gets a new domain may have had one for which there never was a certificate. */
  static removeSiteCert(domain: string): void {
    if (!isHostName(domain)) return;
    for (const path of Object.values(getPaths(domain))) rmSync(path, { force: true });
  }

  static getSiteCertPath({ domain }: SiteDomain): string {
    return getPaths(domain).certificatePath;
  }

  /** Never fails: people see it on the site's page. */
  async trustCert(site: Site): Promise<void> {
    const { analyticsV2, sendIPCEvent } = this.#services;
    const failure = { siteID: site.id, id: "site-trust-error" };
    analyticsV2.trackEvent("v2_site_trust_cert");
    sendIPCEvent("clearSiteBanner", failure);
    try {
      X509CertService.generateSiteCert(site);
      showNotification({
        title: "Site SSL",
        body: "Orvel is requesting administrative privileges to trust a certificate.",
      });
      for (const [command, ...args] of listTrustCommands(this.#describe(site))) {
        logger.debug([command, ...args].join(" "));
        await sudo(command!, args);
      }
      if (process.platform === "linux") trustInBrowsers(site);
      sendIPCEvent("siteCertTrusted", site, true);
    } catch (error) {
      logger.error("Could not trust a certificate.", { error });
      sendIPCEvent("showSiteBanner", {
        ...failure,
        title: "Heads-up!",
        message: "We ran into an issue trusting the Orvel SSL certificate. ",
        variant: "warning",
        linkText: "Learn more",
        linkHref: ORVELWP_LINKS.SITE_CERTIFICATE,
      });
    }
  }

  async certificateTrustStatus(site: Site): Promise<boolean> {
    return await isTrustedBySystem(X509CertService.generateSiteCert(site), this.#describe(site));
  }

  #describe({ domain }: SiteDomain) {
    return { domain, certificatePath: X509CertService.getSiteCertPath({ domain }), stores: this.#stores };
  }
}

function getPaths(domain: string, folder = RouterPaths.certPaths) {
  if (!isHostName(domain)) throw new Error(`"${domain}" can't be the domain of a site.`);
  return { certificatePath: join(folder, `${domain}.crt`), keyPath: join(folder, `${domain}.key`) };
}

/** The certificate, if it is valid and its key is there. */
function readPair(domain: string): X509Certificate | null {
  const { certificatePath, keyPath } = getPaths(domain);
  try {
    const certificate = new X509Certificate(readFileSync(certificatePath));
    const isComplete = certificate.checkPrivateKey(createPrivateKey(readFileSync(keyPath)));
    const now = new Date();
    // The clock may have been ahead when it was made.
    const isValid = certificate.validFromDate <= now && certificate.validToDate > now;
    return isComplete && isValid ? certificate : null;
  } catch {
    // Missing or damaged: a new pair solves both.
    return null;
  }
}

/** In the background, since not every browser that has left its files here is still in use. */
function trustInBrowsers({ domain }: SiteDomain): void {
  const certificatePath = X509CertService.getSiteCertPath({ domain });
  for (const [command, ...args] of listBrowserTrustCommands(processContext.homePath!, domain, certificatePath)) {
    execOutputs(command!, args, { timeout: browserTimeLimitMs }).catch((error: unknown) => {
      const stderr = error instanceof ExecError ? error.stderr : "";
      logger.warn("A browser could not be made to trust a certificate.", { error, stderr });
    });
  }
}
