import { mkdir } from "node:fs/promises";
import { dirname } from "node:path";
import { readSettings } from "../../../shared/constants/settings.ts";
import type { IpcEvents } from "../../../shared/ipc/messages.ts";
import type { Site } from "../../../shared/models/Site.ts";
import { describeReason } from "../../../node/describeReason.ts";
import { replaceFile } from "../../../node/files/replaceFile.ts";
import type { SitesFloor } from "../../sites/SitesFloor.ts";
import { findSite } from "../../sites/registry/findSite.ts";
import { type EntryScripts, findEntryScripts } from "../../sites/registry/findEntryScripts.ts";
import { listTerminals, openTerminal } from "./openTerminal.ts";
import { writeBatchEntry } from "./writeBatchEntry.ts";
import { writePosixEntry } from "./writePosixEntry.ts";

type Collaborators = Pick<
  SitesFloor,
  "addIpcAsyncListener" | "desktopShell" | "errorHandler" | "siteData" | "userData" | "vuzererorServices"
>;
type LaunchRequest = IpcEvents["siteShellEntry:launch"];

/** Opens terminals that are set up for a site: in its folder, and with its own programs. */
export class SiteShellEntryService {
  readonly #services: Collaborators;

  constructor(services: Collaborators) {
    this.#services = services;
  }

  listen(): void {
    const { addIpcAsyncListener, desktopShell } = this.#services;
    desktopShell.messages.on("siteShellEntry:launch", (_event, ...request: LaunchRequest) => {
      void this.#launchForWindow(...request);
    });
    addIpcAsyncListener("siteShellEntry:getTerminals", () => this.getAvailableTerminals());
  }

  /** `customShellEntry` is run in the shell before the prompt appears. */
  async launch(site: Site, customShellEntry = ""): Promise<void> {
    const entryScripts = await this.#writeEntryScripts(site, customShellEntry);
    const { defaultTerminal } = readSettings(this.#services.userData, "default-apps");
    await openTerminal(entryScripts, defaultTerminal);
  }

  /** Those that the user can choose besides the system's own. */
  getAvailableTerminals(): string[] {
    return listTerminals();
  }

  /** Nobody waits for the outcome, so a failure is told here. */
  async #launchForWindow({ id }: LaunchRequest[0], customShellEntry?: string): Promise<void> {
    try {
      // A window's record may be older than the site's services.
      await this.launch(findSite(this.#services.siteData, String(id)), customShellEntry ?? "");
    } catch (error) {
      const { cause } = error as Error;
      // Set when the terminal application itself has failed.
      const text = cause
        ? `${describeReason(cause)}\n\nYou can choose another terminal in the preferences.`
        : undefined;
      this.#services.errorHandler.tell({ title: "Uh-oh! Unable to open the site shell.", text, error });
    }
  }

  async #writeEntryScripts(site: Site, customShellEntry: string): Promise<EntryScripts> {
    const { vuzererorServices } = this.#services;
    const services = {
      php: vuzererorServices.getSiteServiceByRole(site, "php"),
      database: vuzererorServices.getSiteServiceByRole(site, "db"),
    };
    const entryScripts = findEntryScripts(site.id);
    await mkdir(dirname(entryScripts.posix), { recursive: true });
    // The scripts are to be run by the user alone.
    const mode = 0o700;
    replaceFile(entryScripts.posix, writePosixEntry(site, services, customShellEntry), { mode });
    replaceFile(entryScripts.batch, writeBatchEntry(site, services, customShellEntry), { mode });
    return entryScripts;
  }
}
