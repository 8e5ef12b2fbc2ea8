import { rm } from "node:fs/promises";
import { basename, join } from "node:path";
import { isUiAutomationMode } from "../../../shared/helpers/buildChannel.ts";
import type { IpcEvents } from "../../../shared/ipc/messages.ts";
import type { Logger } from "../../../shared/logging.ts";
import { processContext } from "../../../shared/processContext.ts";
import type { ShellWindow } from "../../../shell/shell.ts";
import { ArchitectureHelper } from "../../../node/ArchitectureHelper.ts";
import { requireHttps } from "../../platform/downloads/DownloaderQueue.ts";
import { captureException } from "../../platform/errorReporting/errorReportingClient.ts";
import type { SitesFloor } from "../../sites/SitesFloor.ts";
import { ThemeCop } from "../../platform/theme/ThemeCop.ts";
import { bringForward, openSmallWindow } from "../../platform/windows/openSmallWindow.ts";
import type { ReleaseRecord, ReleaseSearch } from "./findRelease.ts";
import type { UpdateInstaller } from "./installers.ts";

type Collaborators = Pick<
  SitesFloor,
  | "addIpcAsyncListener"
  | "analyticsV2"
  | "desktopShell"
  | "errorHandler"
  | "httpGateway"
  | "orvelLogger"
  | "sendIPCEvent"
  | "userData"
>;

declare global {
  /** Add-ons and window code use it by this name. */
  var updater: Updater;
}

type Step = IpcEvents["update-progress"][0];

export class UpdaterError extends Error {
  override readonly name = "UpdaterError";
  readonly type = "orvel-core-updater";
}

/** Finds newer releases of the application, offers them in a window of their own, and installs them. */
export class Updater {
  /** The release that the window offers. */
  latestRelease: ReleaseRecord | null = null;
  isForcedUpgrade = false;
  window: ShellWindow | null = null;
  readonly #services: Collaborators;
  readonly #logger: Logger;
  readonly #platform: string;
  #hasChecked = false;
  /** Cancels the download that is running. */
  #download: AbortController | null = null;
  /** The downloaded installer, once it may be started. */
  #installerPath: string | null = null;
  #isProcessing = false;
  #isInstalling = false;
  #lastStep: Step | null = null;

  constructor(services: Collaborators, platform: string = process.platform) {
    this.#services = services;
    this.#logger = services.orvelLogger.child({ thread: "main", class: "Updater" });
    this.#platform = platform;
  }

  listen(): void {
    const { addIpcAsyncListener, desktopShell, errorHandler } = this.#services;
    const { messages } = desktopShell;
    messages.on("start-update", () => void this.#startUpdate());
    messages.on("update-quit-and-install", () => {
      this.quitAndInstall().catch((error: unknown) => errorHandler.tell({ title: "Error!", error }));
    });
    messages.on("cancel-update", () => this.cancelUpdateDownload());
    messages.on("updater-window-resize", (_event, bounds: IpcEvents["updater-window-resize"][0]) =>
      this.window?.setBounds(bounds),
    );
    messages.on("move-updater-window-to-top", () => this.window?.moveTop());
    messages.on("set-updater-window-always-on-top", (_event, isOnTop: boolean) => this.window?.setAlwaysOnTop(isOnTop));
    addIpcAsyncListener("updater:getReleaseNotes", () => this.#readReleaseNotes());
  }

  /** The check at start-up. Does nothing if there was one already. Never rejects. */
  async checkForUpdates(automatedCheck = false, platformOverride?: string, forceUpgrade = false): Promise<void> {
    if (this.#hasChecked || isUiAutomationMode()) return;
    this.#hasChecked = true;
    this.isForcedUpgrade = forceUpgrade;
    // The last update may have left its installer.
    await this.#removeDownload();
    if (await this.getLatestRelease({ automatedCheck, forceUpgrade, platform: platformOverride })) this.showPrompt();
  }

  /** Like `findRelease`, but a failure is only logged and reported. */
  async getLatestRelease(search: Partial<ReleaseSearch> = {}): Promise<ReleaseRecord | null> {
    try {
      return await this.findRelease(search);
    } catch (error) {
      this.#logger.error("Could not check for updates.", { error, eventId: captureException(error) });
      return null;
    }
  }

  /** Returns the newest release if it is newer than this version. Rejects with `UpdaterError` if that can't be told. */
  async findRelease(search: Partial<ReleaseSearch> = {}): Promise<ReleaseRecord | null> {
    try {
      // The first window opens earlier without these modules.
      const { findRelease } = await import("./findRelease.ts");
      const platform = search.platform ?? (await this.#findPlatform());
      const release = await findRelease(this.#services, { ...search, platform });
      if (release) this.latestRelease = release;
      return release;
    } catch (error) {
      throw new UpdaterError(describeFailure(error), { cause: error });
    }
  }

  showPrompt(): void {
    if (this.window) {
      bringForward(this.window);
      return;
    }
    const { desktopShell } = this.#services;
    const height = this.#platform === "win32" ? 670 : 620;
    const window = openSmallWindow(desktopShell, { page: "updater", title: "Update available!", width: 636, height });
    this.window = window;
    window.on("loaded", () => {
      window.send("updater-config", { forceUpgrade: this.isForcedUpgrade });
      // If the page was loaded again, it has to continue where it was.
      if (this.#lastStep) window.send("update-progress", this.#lastStep);
    });
    let mayClose = false;
    window.on("close", (event) => {
      if (mayClose || globalThis.quitFlags.willQuitApp || !this.#download) return;
      event.preventDefault();
      void this.#askToClose(window).then((isAgreed) => {
        mayClose = isAgreed;
        if (isAgreed) window.close();
      });
    });
    window.on("closed", () => {
      this.window = null;
    });
  }

  cancelUpdateDownload(): void {
    this.#download?.abort();
    this.#download = null;
    this.#installerPath = null;
    this.#lastStep = null;
  }

  /** Starts the installer, which starts the application again when it is done. */
  async quitAndInstall(): Promise<void> {
    const { latestRelease } = this;
    if (!latestRelease || !this.#installerPath) {
      throw new Error("Uh-oh! Orvel couldn't download the release due to missing releasing info.");
    }
    const { analyticsV2, desktopShell } = this.#services;
    await (await this.#getInstaller()).install(this.#installerPath);
    this.#isInstalling = true;
    analyticsV2.trackEvent("v2_app_update", {
      newVersion: latestRelease.version,
      oldVersion: processContext.orvelVersion,
    });
    new desktopShell.Notification({
      title: "Updating Orvel",
      body: "Installing Update. Please wait for Orvel to automatically relaunch.",
      silent: true,
    }).show();
    globalThis.quitFlags.willQuitApp = true;
    desktopShell.app.quit();
  }

  async onDestroy(): Promise<void> {
    this.cancelUpdateDownload();
    if (!this.#isInstalling) await this.#removeDownload();
  }

  /** Not in the system's temporary folder: others could make it first, and have anything deleted with it. */
  get #tempDownloadFolder(): string {
    return join(processContext.shellPaths!.userDataPath, "orvel-auto-updater");
  }

  async #startUpdate(): Promise<void> {
    if (this.#download || this.#installerPath) return;
    const download = new AbortController();
    this.#download = download;
    try {
      const path = await this.#downloadUpdate(download.signal);
      this.#isProcessing = true;
      this.#tell("processing");
      await (await this.#getInstaller()).prepare(path);
      download.signal.throwIfAborted();
      this.#installerPath = path;
      this.#tell("ready-to-relaunch");
    } catch (error) {
      // After a cancellation, another download may already be running in the same folder.
      if (this.#download === download || !this.#download) await this.#removeDownload();
      if (download.signal.aborted) return;
      this.#tell("failed");
      this.#services.errorHandler.tell({ title: "Error!", error });
    } finally {
      this.#isProcessing = false;
      if (this.#download === download) this.#download = null;
    }
  }

  async #downloadUpdate(signal: AbortSignal): Promise<string> {
    if (!this.latestRelease) {
      throw new Error("Uh-oh! Orvel couldn't download the release due to missing releasing info.");
    }
    const { url } = this.latestRelease;
    requireHttps(url);
    const path = join(this.#tempDownloadFolder, basename(new URL(url).pathname));
    this.#logger.info("Downloading an update.", { path });
    // Some servers would compress the file, and then its length would be wrong.
    const response = await this.#services.httpGateway.request(url, { headers: { "accept-encoding": "identity" } });
    requireHttps(response.url);
    const file = { dest: path, extract: false, size: 0 };
    const { receiveFile } = await import("../../platform/downloads/receiveFile.ts");
    await receiveFile(response, file, { signal, onProgress: (progress) => this.#tell(progress) });
    return path;
  }

  async #getInstaller(): Promise<UpdateInstaller> {
    const { createInstaller } = await import("./installers.ts");
    return createInstaller(this.#platform, this.#services.desktopShell.app);
  }

  #tell(step: Step): void {
    this.#lastStep = step === "failed" ? null : step;
    this.window?.send("update-progress", step);
  }

  /** Returns whether the window may close although an update is on its way. */
  async #askToClose(window: ShellWindow): Promise<boolean> {
    const isProcessing = this.#isProcessing;
    const { response } = await this.#services.desktopShell.dialogs.showMessageBox(
      window,
      isProcessing
        ? {
            type: "question",
            title: "Confirm",
            message: "If you quit now, you may run into issues with Orvel. Can we continue updating?",
            buttons: ["Continue Updating", "Quit"],
            defaultId: 0,
            cancelId: 1,
          }
        : {
            type: "warning",
            title: "Warning!",
            message: "Are you sure you wish to cancel updating Orvel?",
            buttons: ["No", "Yes"],
            defaultId: 0,
            cancelId: 0,
          },
    );
    if (response === 1 && !isProcessing) this.cancelUpdateDownload();
    return response === 1;
  }

  /** The page is shown without its own scripts, so it is read here. */
  async #readReleaseNotes(): Promise<string> {
    const address = new URL(this.latestRelease!.changelogUrl);
    address.searchParams.set("orvel_embedded", "true");
    address.searchParams.set("orvel_theme", ThemeCop.getInstance().currentTheme.default);
    const response = await this.#services.httpGateway.request(address.href);
    if (!response.ok) throw new Error(`The server answered with status ${response.status}.`);
    return await response.text();
  }

  async #findPlatform(): Promise<string> {
    // Linux has no installer of its own, but the same release notes.
    if (this.#platform === "linux") return "darwin-x64-production";
    const { isIntelOnAppleSilicon } = await ArchitectureHelper.handleArchitectureCheck();
    return `${this.#platform}-${isIntelOnAppleSilicon ? "arm64" : process.arch}-production`;
  }

  async #removeDownload(): Promise<void> {
    await rm(this.#tempDownloadFolder, { recursive: true, force: true, maxRetries: 5 }).catch((error: unknown) =>
      this.#logger.warn("The downloaded update could not be removed.", { error }),
    );
  }
}

function describeFailure(error: unknown): string {
  if (!(error instanceof Error)) return "Unknown error occured";
  if (error.name === "ReleaseArchError") return error.message;
  if (error.name === "TimeoutError") return "The server with the releases didn't answer in time.";
  // `fetch` reports every connection failure as a `TypeError` with a cause.
  return error instanceof TypeError && error.cause
    ? "The server with the releases can't be reached. Is this computer connected to the internet?"
    : "The server with the releases gave an answer that Orvel can't read.";
}
