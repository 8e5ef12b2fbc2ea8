import { action, makeObservable, observable } from "mobx";
import type { RouterMode } from "../../shared/constants/settings.ts";
import { onIPCEvent } from "../_helpers/onIPCEvent.ts";

/** Knows how the router makes sites reachable. */
export class RouterStore {
  /** Undefined until the mode changes for the first time. The global `localhostRouting` is always right. */
  mode: RouterMode | undefined = undefined;

  constructor() {
    makeObservable(this, { mode: observable, setMode: action });
    onIPCEvent("router:setMode", (mode) => this.setMode(mode));
  }

  /** Whether sites are opened at localhost, with their ports, instead of their domains. */
  get isLocalhost(): boolean {
    return this.mode === undefined ? Boolean(globalThis.localhostRouting) : this.mode === "localhost";
  }

  setMode(mode: RouterMode): void {
    // Set this first: changing `mode` re-renders components, which then read the sites' addresses.
    globalThis.localhostRouting = mode === "localhost";
    this.mode = mode;
  }
}
