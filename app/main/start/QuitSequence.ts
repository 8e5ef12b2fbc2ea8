import { setTimeout as delay } from "node:timers/promises";
import { isUiAutomationMode } from "../../shared/helpers/buildChannel.ts";
import type { Logger } from "../../shared/logging.ts";
import type { SiteStatus } from "../../shared/constants/siteStatuses.ts";
import type { DesktopShell, MessageBoxOptions, Preventable } from "../../shell/shell.ts";
import type { Services } from "./Services.ts";
import type { UserData } from "../platform/app/UserData.ts";

interface Collaborators {
  analyticsV2: Pick<Services["analyticsV2"], "trackEvent">;
  desktopShell: Pick<DesktopShell, "app" | "dialogs">;
  userData: Pick<typeof UserData, "get" | "set">;
  siteStatuses: () => SiteStatus[];
  /** Shuts down the services and the sites' servers. */
  destroyServices: () => Promise<void>;
  logger: Logger;
}

interface UserPreferences {
  warnBeforeQuit?: boolean;
  [member: string]: unknown;
}

const sure = "Are you sure you would like to quit Orvel?";

function pushWarning(consequence: string): MessageBoxOptions {
  return {
    type: "warning",
    title: "Confirm",
    message: "Wait!\nDon’t quit Orvel right now",
    detail: `${consequence} We recommend waiting until this process is complete before quitting Orvel.\n\n${sure}`,
    buttons: ["Yes", "No"],
    cancelId: 1,
  };
}

/** In which none of a site's servers works, or in which people have just asked for that. */
const quietStatuses: SiteStatus[] = [
  "container_missing",
  "deleting",
  "halted",
  "provisioning_error",
  "stalled",
  "starting",
  "stopping",
];

/** Returns the question to ask before quitting, or null if quitting does no harm. */
export function quitQuestion(statuses: SiteStatus[]): MessageBoxOptions | null {
  const has = (status: SiteStatus) => statuses.includes(status);
  if (has("pushing_creating")) {
    return pushWarning("Your site will still be created on Veltrane, but something could go wrong with your push.");
  }
  if (statuses.some((status) => status.startsWith("pushing"))) {
    return pushWarning("Quitting Orvel in the middle of pushing your site could cause problems.");
  }
  // A pull, a backup or a copy shows its own status on a site that runs.
  const isRunning = statuses.some((status) => !quietStatuses.includes(status));
  if (!isRunning && !has("deleting")) return null;
  const consequence = !has("deleting")
    ? "All of your sites will be shutdown."
    : isRunning
      ? "All of your sites will be shutdown, and site deletions may be unfinished."
      : "Site deletions may be unfinished.";
  return {
    type: "question",
    title: "Confirm",
    message: `Are you sure you want to quit Orvel? ${consequence}`,
    buttons: ["Yes", "No"],
    cancelId: 1,
    checkboxLabel: "Got it! Don't show me this again.",
    checkboxChecked: false,
  };
}

export class QuitSequence {
  readonly #collaborators: Collaborators;
  #prompt: Promise<boolean> | undefined;
  #isQuitting = false;

  constructor(collaborators: Collaborators) {
    this.#collaborators = collaborators;
  }

  /** Returns the question that the user has to answer now, or null if there is none. */
  question(): MessageBoxOptions | null {
    if (globalThis.quitFlags.willQuitApp || isUiAutomationMode()) return null;
    const { warnBeforeQuit = true } = this.#preferences();
    return warnBeforeQuit ? quitQuestion(this.#collaborators.siteStatuses()) : null;
  }

  /** Returns whether the application may quit; may ask the user. Calls during the question get the same answer. */
  prompt(): Promise<boolean> {
    this.#prompt ??= this.#ask().finally(() => {
      this.#prompt = undefined;
    });
    return this.#prompt;
  }

  /** Delays quitting until the user has agreed and the services have shut down. */
  readonly beforeQuit = (event: Preventable): void => {
    if (isUiAutomationMode()) {
      globalThis.quitFlags.willQuitApp = true;
      return;
    }
    event.preventDefault();
    this.#quitWhenAgreed().catch((error: unknown) => {
      this.#collaborators.logger.error("Could not quit.", { error });
    });
  };

  async #ask(): Promise<boolean> {
    const question = this.question();
    if (!question) return true;
    // After Ctrl+C, the terminal covers the window.
    globalThis.mainWindow?.focus();
    const { response, checkboxChecked } = await this.#collaborators.desktopShell.dialogs.showMessageBox(
      globalThis.mainWindow ?? null,
      question,
    );
    if (response !== 0) return false;
    if (checkboxChecked) this.#stopAsking();
    return true;
  }

  /** If the disk is full, the choice is lost and the question comes again, but the application must still quit. */
  #stopAsking(): void {
    const { userData, logger } = this.#collaborators;
    try {
      userData.set("user-preferences", { ...this.#preferences(), warnBeforeQuit: false });
    } catch (error) {
      logger.error("The user's choice could not be stored.", { error });
    }
  }

  async #quitWhenAgreed(): Promise<void> {
    const isCertain = globalThis.quitFlags.willQuitApp || (await this.prompt());
    if (!isCertain || this.#isQuitting) return;
    this.#isQuitting = true;
    const { analyticsV2, desktopShell, destroyServices, logger } = this.#collaborators;
    analyticsV2.trackEvent("v2_app_close");
    globalThis.quitFlags.willQuitApp = true;
    // Give the dialog time to close. Otherwise it would seem to hang.
    await delay(250);
    await destroyServices().catch((error: unknown) => logger.error("A service did not end.", { error }));
    desktopShell.app.off("before-quit", this.beforeQuit);
    desktopShell.app.quit();
  }

  #preferences(): UserPreferences {
    return this.#collaborators.userData.get<UserPreferences>("user-preferences", {});
  }
}
