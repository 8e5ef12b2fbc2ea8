import { action, makeObservable, observable, observableRef, runInAction } from "mobx";
import { getLogger } from "../../shared/logging.ts";
import { ipcAsync } from "../_helpers/ipcAsync.ts";

const logger = getLogger({ class: "FeatureFlagStore" });

/** Which features are on, as it was when the window opened. */
export class FeatureFlagStore {
  flags: Readonly<Record<string, boolean>> = {};
  isLoaded = false;

  constructor() {
    makeObservable(this, { flags: observableRef, isLoaded: observable, setFlags: action });
    void this.initFeatureFlags();
  }

  async initFeatureFlags(): Promise<void> {
    try {
      const flags = await ipcAsync("getFeaturesArray");
      runInAction(() => {
        this.setFlags(flags);
        this.isLoaded = true;
      });
    } catch (error) {
      logger.error("Failed to initialize feature flags:", { error });
    }
  }

  /** Flags that are not among the new ones keep their value. */
  setFlags(newFlags: Record<string, boolean>): void {
    this.flags = { ...this.flags, ...newFlags };
  }

  /** False for a flag that nobody knows. */
  isEnabled(flagName: string): boolean {
    return Object.hasOwn(this.flags, flagName) && Boolean(this.flags[flagName]);
  }
}
