import type { AppState } from "../../../shared/types/AppState.ts";
import type { PlatformFloor } from "../PlatformFloor.ts";

type Collaborators = Pick<PlatformFloor, "desktopShell" | "sendIPCEvent" | "userData">;

/** Holds the state that the main process and the main window share while the application runs. */
export class AppStateService {
  readonly #services: Collaborators;
  #state: AppState;

  constructor(services: Collaborators) {
    this.#services = services;
    this.#state = {
      siteStatuses: {},
      selectedSites: [],
      addons: [],
      enabledAddons: services.userData.get<AppState["enabledAddons"]>("enabled-addons", {}),
      loadedAddons: [],
      addonStatuses: {},
      updatedAddons: [],
    };
  }

  listen(): void {
    const { messages } = this.#services.desktopShell;
    messages.on("appStateService:getState", (event) => {
      if (event) event.returnValue = this.#state;
    });
    messages.on("appStateService:setState", (_event, changes: Partial<AppState>) => {
      // The window already knows the changes it sends.
      this.setState(changes, false);
      if (changes.siteStatuses) this.#services.userData.set("site-statuses", changes.siteStatuses);
    });
  }

  getState(): AppState {
    return this.#state;
  }

  /** Replaces the given members as a whole. Notifies the main window, unless the change came from there. */
  setState(changes: Partial<AppState>, notifyRenderer = true): void {
    this.#state = { ...this.#state, ...changes };
    if (notifyRenderer) this.#services.sendIPCEvent("appStateService:updated", changes);
  }
}
