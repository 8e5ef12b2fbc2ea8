import { action, makeObservable, observable, observableRef, runInAction } from "mobx";
import { getLogger } from "../../shared/logging.ts";
import { ipcAsync } from "../_helpers/ipcAsync.ts";

const logger = getLogger({ class: "FeatureFlagStore" });

/** Which features are enabled. Loaded once, when the window opens. */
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

  /** Flags that are missing in `newFlags` keep their value. */
  setFlags(newFlags: Record<string, boolean>): void {
    this.flags = { ...this.flags, ...newFlags };
  }

  /** Returns false for an unknown flag. */
  isEnabled(flagName: string): boolean {
    return Object.hasOwn(this.flags, flagName) && Boolean(this.flags[flagName]);
  }
}
