import { action, makeObservable, observable } from "mobx";
import type { RouterMode } from "../../shared/constants/settings.ts";
import { onIPCEvent } from "../_helpers/onIPCEvent.ts";

/** How sites are reached. */
export class RouterStore {
  /** Unknown until it changes; `localhostRouting` is always right. */
  mode: RouterMode | undefined = undefined;

  constructor() {
    makeObservable(this, { mode: observable, setMode: action });
    onIPCEvent("router:setMode", (mode) => this.setMode(mode));
  }

  setMode(mode: RouterMode): void {
    // First, since what is drawn anew asks the sites for their addresses.
    globalThis.localhostRouting = mode === "localhost";
    this.mode = mode;
  }
}
