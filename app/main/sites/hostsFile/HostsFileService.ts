import { readFileSync } from "node:fs";
import { isHostName } from "../../../shared/helpers/isHostName.ts";
import { sendIPCEvent } from "../../../shared/ipc/sendIPCEvent.ts";
import type { SiteJSON } from "../../../shared/types/SiteJSON.ts";
import { SudoError } from "../../../node/elevation/sudo.ts";
import { orvelLogger } from "../../../node/orvelLogger.ts";
import { KeyedLock } from "../../../node/KeyedLock.ts";
import { getServiceContainer } from "../../platform/serviceContainer/getServiceContainer.ts";
import { askForDomains } from "./domainPrompts.ts";
import { createHostsLines, hasHostsBlock } from "./hostsBlock.ts";
import type { SitesFloor } from "../SitesFloor.ts";
import { exitCodes, writeHostsFile } from "./writeHostsFile.ts";

/** What the hosts file needs of each site, by the sites' ids. */
type Sites = Record<string, Pick<SiteJSON, "id" | "domain" | "multiSiteDomains">>;

interface Request {
  sites?: Sites;
  timer?: NodeJS.Timeout;
  result: PromiseWithResolvers<unknown>;
}

const logger = orvelLogger.child({ thread: "main", class: "HostsFileService" });
/** Each restart of the router asks for an update. Those that come within this time become one. */
const debounceMs = 750;
/** Long enough for an update without a prompt, or with a quick answer. */
const settlingMs = 5000;

/** Keeps the lines of the system's hosts file that lead browsers from the sites' domains to this machine. */
export class HostsFileService {
  static readonly #turns = new KeyedLock();
  static #request: Request | undefined;
  static #latestUpdate: Promise<unknown> | undefined;
  static #wasRefused = false;

  /**
   * Asks for administrator rights only when the file lacks something. Whoever has refused them is not asked again until
   * they want it, or the application starts anew. Without an argument, all sites count.
   */
  static maybeUpdate(sites?: Sites): Promise<unknown> {
    const request = (HostsFileService.#request ??= { result: Promise.withResolvers() });
    request.sites = sites;
    clearTimeout(request.timer);
    request.timer = setTimeout(() => {
      HostsFileService.#request = undefined;
      // While one prompt is open, a second one would ask for the same.
      request.result.resolve(HostsFileService.#turns.run("hosts", () => HostsFileService.#update(request.sites)));
    }, debounceMs);
    HostsFileService.#latestUpdate = request.result.promise;
    return request.result.promise;
  }

  /**
   * Done when the updates that were asked for until now are over, whatever has become of them. A prompt may stay open for
   * long, so nobody waits for it: meanwhile the file is as it is.
   */
  static async settled(): Promise<void> {
    const { promise: patience, resolve: losePatience } = Promise.withResolvers<void>();
    const timer = setTimeout(losePatience, settlingMs);
    await Promise.race([HostsFileService.#latestUpdate?.catch(() => undefined), patience]);
    clearTimeout(timer);
  }

  static async #update(
    sites: Sites = getServiceContainer<SitesFloor>().services.siteData.getSites(),
  ): Promise<unknown> {
    if (HostsFileService.#wasRefused || !HostsFileService.shouldUpdateHosts(sites)) return undefined;
    return await HostsFileService.updateHosts(sites);
  }

  /** To be called when the user wants the file to be brought up to date. */
  static askAgain(): void {
    HostsFileService.#wasRefused = false;
  }

  static shouldUpdateHosts(sites: Sites): boolean {
    if (globalThis.localhostRouting || globalThis.suppressHostsUpdate) return false;
    return !hasHostsBlock(readHostsFile(), HostsFileService.getDomainsArray(sites));
  }

  /** All names under which the sites are opened. */
  static getDomainsArray(sites: Sites): string[] {
    const domains = Object.values(sites).flatMap(({ id, domain, multiSiteDomains }) => {
      if (typeof domain !== "string") {
        logger.warn(`${id} does not have a domain specified.`);
        return [];
      }
      const name = domain.replace(/^www\./, "");
      const addresses = Array.isArray(multiSiteDomains) ? multiSiteDomains : [];
      const hostNames = addresses.flatMap((address) => URL.parse(address)?.hostname || []);
      return [name, `www.${name}`, ...hostNames];
    });
    return [...new Set(domains)].filter((domain) => {
      const isPossible = isHostName(domain);
      if (!isPossible) logger.warn("The hosts file can't have this domain.", { domain });
      return isPossible;
    });
  }

  static getDomainsString(sites: Sites): string {
    return createHostsLines(HostsFileService.getDomainsArray(sites)).join("\n");
  }

  /** Never fails: people are told, and the result is the failure. */
  static async updateHosts(sites: Sites): Promise<unknown> {
    const { env, errorHandler } = getServiceContainer<SitesFloor>().services;
    const domains = HostsFileService.getDomainsArray(sites);
    const notification = {
      title: "Host Redirection",
      body: `${env.productName} is requesting administrative privileges to modify your /etc/hosts file.`,
    };
    logger.info("Updating hosts.", { domains });
    try {
      const outputs = await askForDomains(notification, () => writeHostsFile(env.hostsFilePath, domains));
      logger.info("Updated hosts.", outputs);
      return outputs.stdout;
    } catch (error) {
      // The prompt was closed because nobody needs it any more.
      if (globalThis.localhostRouting) return error;
      HostsFileService.#wasRefused = true;
      const { exitCode, stdout, stderr } = error instanceof SudoError ? error : {};
      errorHandler.tell({
        title: "Uh-oh! Could not update hosts file",
        text: explainFailure(exitCode, stderr),
        error,
        info: { exitCode, stdout, stderr },
      });
      return error;
    } finally {
      sendIPCEvent("checkHostsEntry");
    }
  }
}

/** In an encoding that has a character for every byte, so that whatever people have written there can be read. */
export function readHostsFile(): string {
  const { hostsFilePath } = getServiceContainer<SitesFloor>().services.env;
  try {
    return readFileSync(hostsFilePath, "latin1");
  } catch (error) {
    throw new Error(`Unable to read hosts file at ${hostsFilePath}`, { cause: error });
  }
}

/** The prompt was closed or refused, its window was closed, nobody has answered it for too long, or nothing could show it. */
const refusals: unknown[] = [126, 127, 129, "ABORT_ERR", "ENOENT"];

function explainFailure(exitCode: unknown, standardError = ""): string {
  // macOS tells a refusal only by this number.
  if (refusals.includes(exitCode) || standardError.includes("(-128)")) {
    return [
      "Without an administrator's permission Orvel can't make the domains of your sites work.",
      'The sites still open from Orvel, at their own ports. To be asked again, choose "Fix it" on the page of a site.',
    ].join("\n\n");
  }
  switch (exitCode) {
    case exitCodes.busy:
      return [
        "Orvel ran into an EBUSY error when trying to update the hosts file.",
        "This is typically caused by firewalls and other security software blocking the ability to write to the hosts file.",
        "Please disable Host File Locking (or similar) if your security software has it enabled.",
      ].join("\n\n");
    case exitCodes.denied:
      return [
        "Orvel ran into an EPERM error when trying to update the hosts file.",
        "Please ensure that the hosts file is not set to read-only and/or locked by anti-virus.",
      ].join("\n\n");
    default:
      return [
        "Orvel ran into a problem when trying to update the hosts file.",
        "Please ensure that the hosts file is not locked by anti-virus.",
      ].join("\n\n");
  }
}
