import { createReadStream, existsSync, statSync } from "node:fs";
import { basename, join } from "node:path";
import { parse } from "semver";
import { AddonStatus } from "../../../shared/constants/addonStatuses.ts";
import { endpoints } from "../../../shared/constants/endpoints.ts";
import { readText } from "../../../shared/helpers/readText.ts";
import { type Progress, withProgress } from "../../../shared/helpers/withProgress.ts";
import type { AddonDownload, AddonEvents, AddonReference } from "../../../shared/ipc/addonMessages.ts";
import type { Logger } from "../../../shared/logging.ts";
import type { AddonRecord } from "../../../shared/types/AddonRecord.ts";
import type { AppState } from "../../../shared/types/AppState.ts";
import { KeyedLock } from "../../../node/KeyedLock.ts";
import { receiveFile } from "../downloads/receiveFile.ts";
import { unpack } from "../downloads/unpack.ts";
import { requireTrustedAddress, verifyDownload } from "../downloads/verifyDownload.ts";
import type { PlatformFloor } from "../PlatformFloor.ts";
import { AddonFolder } from "./AddonFolder.ts";
import { getCatalogueAddress } from "./getCatalogueAddress.ts";
import { readAddon } from "./readAddon.ts";
import { readPackage } from "./readPackage.ts";

type Collaborators = Pick<
  PlatformFloor,
  | "analyticsV2"
  | "appState"
  | "desktopShell"
  | "errorHandler"
  | "httpGateway"
  | "orvelLogger"
  | "sendIPCEvent"
  | "userData"
>;

/** Installs, updates and removes add-ons, and remembers which are enabled. All of it takes effect at the next start. */
export class AddonInstallerService {
  readonly #services: Collaborators;
  readonly #logger: Logger;
  readonly #folder = new AddonFolder();
  /** By the folder that an add-on is installed in. */
  readonly #queue = new KeyedLock();

  constructor(services: Collaborators) {
    this.#services = services;
    this.#logger = services.orvelLogger.child({ thread: "main", class: "AddonInstallerService" });
  }

  listen(): void {
    const { messages } = this.#services.desktopShell;
    const on = <Name extends keyof AddonEvents>(channel: Name, listener: (...args: AddonEvents[Name]) => unknown) =>
      messages.on(channel, (_event, ...args: unknown[]) => void listener(...(args as AddonEvents[Name])));
    on("addonInstallerService:install", (addon, release) => this.install(addon, release));
    on("addonInstallerService:update", (name, release) => this.update(name, release));
    on("addonInstallerService:installFromDisk", (path) => this.installFromDisk(path));
    on("addonInstallerService:enable", (addon) => this.enable(addon));
    on("addonInstallerService:disable", (addon) => this.disable(addon));
    on("addonInstallerService:toggle", (addon) => this.toggle(addon));
    on("addonInstallerService:setEnabledAddons", (enabledAddons) => this.setEnabledAddons(enabledAddons));
    on("addonInstallerService:uninstall", (addon) => this.uninstall(addon));
    on("addonInstallerService:relaunch", () => this.relaunch());

    messages.handle("addonInstallerService:install", async (_event, addon: AddonReference, release: AddonDownload) => ({
      success: await this.install(addon, release),
    }));
    messages.handle("addonInstallerService:enable", (_event, addon: AddonReference) => {
      this.enable(addon);
      return { success: true };
    });
    messages.handle("addonInstallerService:relaunch", () => {
      // The window gets the answer first.
      setImmediate(() => this.relaunch());
      return { success: true };
    });
  }

  /** If the application was killed while it replaced an add-on, puts the previous version back. Done on return. */
  async recover(): Promise<void> {
    this.#folder.repair();
  }

  /** Returns false after a failure, which the user has already seen. */
  async install(addon: AddonReference, release: AddonDownload): Promise<boolean> {
    this.#logger.info(`Installing Add-on '${addon.name}'`, { release });
    const states = [AddonStatus.INSTALLING, AddonStatus.INSTALLED] as const;
    return await this.#during(addon, states, "Error Installing Add-on", async () => {
      const place = this.#folder.getPlace(this.getAddonName(addon));
      await this.#queue.run(place, async () => {
        await this.#makeRoom(place);
        await this.#download(addon, release, place);
      });
    });
  }

  async update(name: string, release: AddonDownload): Promise<void> {
    const isInstalled = (each: AddonRecord) => each.name === name;
    const { appState, analyticsV2 } = this.#services;
    const addon = appState.getState().addons.find(isInstalled);
    if (!addon) return;
    this.#logger.info(`Updating Add-on '${name}'`, { release });
    const states = [AddonStatus.UPDATING, AddonStatus.INSTALLED] as const;
    await this.#during(addon, states, "Error Updating Add-on", async () => {
      const place = this.#folder.holds(addon.addonDir) ? addon.addonDir : this.#folder.getPlace(name);
      await this.#queue.run(place, async () => {
        // Someone may have clicked twice.
        if (appState.getState().addons.find(isInstalled)?.version === release?.version) return;
        await this.#download(addon, release, place);
        const { updatedAddons } = appState.getState();
        appState.setState({ updatedAddons: [...new Set([...updatedAddons, name])] });
        analyticsV2.trackEvent("v2_addon_update", { from: "marketplace", addon, release });
      });
    });
  }

  async installFromDisk(archivePath: string): Promise<void> {
    this.#logger.info(`Installing Add-on from disk with path '${archivePath}'`);
    const archive = { name: basename(archivePath).replace(/\.tgz$/, "") };
    await this.#during(archive, [AddonStatus.INSTALLING, null], "Error Installing Add-on", () =>
      this.#folder.withWorkplace(async (workplace) => {
        const addon = await this.#unpack(archivePath, workplace, (progress) => this.#showProgress(archive, progress));
        const place = this.#folder.getPlace(addon.name);
        await this.#queue.run(place, async () => {
          await this.#makeRoom(place);
          await this.#put(workplace, addon, place);
        });
      }),
    );
  }

  enable(addon: AddonReference): void {
    this.setEnabledAddons({ ...this.#services.appState.getState().enabledAddons, [this.getAddonName(addon)]: true });
  }

  disable(addon: AddonReference): void {
    const { [this.getAddonName(addon)]: _disabled, ...others } = this.#services.appState.getState().enabledAddons;
    this.setEnabledAddons(others);
  }

  toggle(addon: AddonReference): void {
    const { enabledAddons } = this.#services.appState.getState();
    if (Object.hasOwn(enabledAddons, this.getAddonName(addon))) this.disable(addon);
    else this.enable(addon);
  }

  setEnabledAddons(enabledAddons: AppState["enabledAddons"]): void {
    this.#services.userData.set("enabled-addons", enabledAddons);
    this.#services.appState.setState({ enabledAddons });
  }

  async uninstall({ name, productName = name }: AddonReference & Pick<AddonRecord, "name">): Promise<void> {
    const { appState, desktopShell } = this.#services;
    // The window only says which one. What goes to the trash is what the loader has found.
    const addon = appState.getState().addons.find((each) => each.name === name && this.#folder.holds(each.addonDir));
    const title = `The ${productName} add-on was not uninstalled properly`;
    const states = [AddonStatus.UNINSTALLING, AddonStatus.UNINSTALLING] as const;
    const isRemoved = await this.#during({ name }, states, title, async () => {
      if (!addon) throw new Error("Only add-ons that you have installed can be removed.");
      await this.#queue.run(addon.addonDir, () => desktopShell.desktop.trashItem(addon.addonDir));
    });
    if (isRemoved) this.relaunch();
  }

  relaunch(): void {
    const { app } = this.#services.desktopShell;
    globalThis.quitFlags.willQuitApp = true;
    app.relaunch();
    app.quit();
  }

  /** The name of an add-on's package, which is also its name in the list of enabled add-ons. */
  getAddonName(addon: AddonReference | undefined): string {
    const name = addon?.npmPackageName ?? addon?.name;
    if (!name) throw new Error("Invalid Add-on provided.");
    return name;
  }

  setAddonStatus(addon: AddonReference | undefined, status: AddonStatus): void {
    if (!addon?.name) return;
    const { appState } = this.#services;
    appState.setState({ addonStatuses: { ...appState.getState().addonStatuses, [addon.name]: status } });
  }

  clearAddonStatus(addon: AddonReference | undefined): void {
    if (!addon?.name) return;
    const { appState } = this.#services;
    const { [addon.name]: _cleared, ...addonStatuses } = appState.getState().addonStatuses;
    appState.setState({ addonStatuses });
  }

  /** Shows one status while the task runs, and the other one afterwards. Tells the user about a failure. */
  async #during(
    addon: AddonReference,
    [status, finalStatus]: readonly [AddonStatus, AddonStatus | null],
    failureTitle: string,
    task: () => Promise<void>,
  ): Promise<boolean> {
    this.setAddonStatus(addon, status);
    try {
      await task();
      if (finalStatus) this.setAddonStatus(addon, finalStatus);
      else this.clearAddonStatus(addon);
      return true;
    } catch (error) {
      this.clearAddonStatus(addon);
      this.#services.errorHandler.tell({ title: failureTitle, error });
      return false;
    }
  }

  async #download(addon: AddonReference, release: AddonDownload, place: string): Promise<void> {
    const url = release?.downloadUrl;
    if (!url) throw new Error("Release download URL not provided.");
    const { httpGateway, userData } = this.#services;
    const trustedAddresses = [getCatalogueAddress(userData), endpoints.downloads, endpoints.staticFiles];
    requireTrustedAddress(url, trustedAddresses);
    await this.#folder.withWorkplace(async (workplace) => {
      // Some servers would compress the file, and then its length would be wrong.
      const response = await httpGateway.request(url, { headers: { "accept-encoding": "identity" } });
      const archivePath = join(workplace, "archive.tgz");
      await receiveFile(
        response,
        { dest: archivePath, extract: false, size: 0 },
        { signal: new AbortController().signal, onProgress: (progress) => this.#showProgress(addon, progress) },
      );
      await verifyDownload(archivePath, { addresses: [url, response.url], trustedAddresses, sha256: release.sha256 });
      const unpacked = await this.#unpack(archivePath, workplace);
      requireRelease(unpacked, this.getAddonName(addon), release.version);
      await this.#put(workplace, unpacked, place);
    });
  }

  /** Only for a new add-on. What nobody can use goes to the trash, such as the empty files that a power failure leaves. */
  async #makeRoom(place: string): Promise<void> {
    if (!existsSync(place)) return;
    try {
      readAddon(place);
    } catch (error) {
      this.#logger.warn("What is left of an add-on goes to the trash.", { error });
      await this.#services.desktopShell.desktop.trashItem(place);
      return;
    }
    throw new Error("Add-on already exists.");
  }

  async #unpack(
    archivePath: string,
    workplace: string,
    onProgress: (progress: Progress) => void = () => {},
  ): Promise<AddonRecord> {
    const folder = join(workplace, "unpacked");
    const archive = createReadStream(archivePath);
    archive.pause();
    withProgress(archive, statSync(archivePath).size).on("progress", onProgress);
    await unpack(archive, folder);
    return await readPackage(folder);
  }

  async #put(workplace: string, addon: AddonRecord, place: string): Promise<void> {
    await this.#folder.put(workplace, addon.addonDir, place);
    this.#logger.info(`Extracted Add-on to ${place}`);
    const { appState } = this.#services;
    const { addons } = appState.getState();
    const installed = readAddon(place);
    const isUpdate = addons.some(({ addonDir }) => addonDir === place);
    appState.setState({
      addons: isUpdate ? addons.map((each) => (each.addonDir === place ? installed : each)) : [...addons, installed],
    });
  }

  #showProgress(addon: AddonReference, { percent }: Progress): void {
    // Without the file's length, the progress is unknown.
    if (!Number.isFinite(percent)) return;
    const id = readText(addon.slug) ?? addon.name;
    this.#services.sendIPCEvent(`addonInstaller.${id}.update`, Math.min(percent, 1));
  }
}

function requireRelease(addon: AddonRecord, name: string, version: string | undefined): void {
  if (addon.name !== name) throw new Error(`The downloaded package is not "${name}", but "${addon.name}".`);
  // The package's version may have a build number in addition.
  if (version !== undefined && parse(version)?.compare(addon.version) !== 0) {
    throw new Error(`The downloaded package has version ${addon.version} and not ${version}.`);
  }
}
