import { getAddonKey, isBundledAddon } from "../../shared/constants/addons.ts";
import { introduceAddon, runAddonCode } from "../../shared/hooks/addonCode.ts";
import { getLogger } from "../../shared/logging.ts";
import type { AddonRecord } from "../../shared/types/AddonRecord.ts";
import type { AppState } from "../../shared/types/AppState.ts";
import { pageContext } from "../_helpers/pageContext.ts";
import type { RootStore } from "../_stores/RootStore.ts";
import { loadAddonFilesByAddress } from "./addonFiles.ts";
import { createWindowContext } from "./createWindowContext.ts";
import { type AddonScript, runModule } from "./runModule.ts";

const logger = getLogger({ thread: "renderer", class: "RendererAddonLoader" });

/** Starts the window entries of the enabled add-ons. Changes take effect when the window loads again. */
export class RendererAddonLoader {
  readonly #store: RootStore;

  constructor(store: RootStore) {
    this.#store = store;
    loadAddonFilesByAddress();
    this.loadAddons();
  }

  loadAddons(): void {
    const { appState } = pageContext;
    for (const addon of appState.addons) if (addon.renderer) this.loadAddon(addon, appState);
  }

  /** Returns false if the add-on has failed. */
  loadAddon(addon: AddonRecord, { enabledAddons }: AppState): false | void {
    const { name, renderer } = addon;
    if (!isBundledAddon(name) && !Object.hasOwn(enabledAddons, name)) {
      logger.debug(`Add-on not enabled: ${name}`);
      return;
    }
    const script = globalThis.orvelAddons?.[getAddonKey(addon)];
    try {
      logger.debug(`Loading Add-on: ${renderer}`);
      if (script === null) throw new Error(`Add-on renderer file does not exist: ${renderer}`);
      if (!script) throw new Error("Its script can't be loaded.");
      introduceAddon(addon);
      runAddonCode(name, () => start(addon, script, this.#store));
    } catch (error) {
      logger.error(`Error Loading Add-on: ${renderer}`, { error });
      window.desktopShell.send("addonWatch:failed", name, String(error));
      return false;
    }
  }
}

function start({ name, renderer }: AddonRecord, script: AddonScript, store: RootStore): void {
  const exported = runModule(script, script.entry) as { default?: unknown } | undefined;
  const Addon = exported?.default || exported;
  if (typeof Addon !== "function") throw new Error(`Add-on does not export a function/class: ${renderer}`);
  const context = createWindowContext(name, store);
  // Arrow functions have no prototype. They can be called, but not constructed.
  if (Addon.prototype) Reflect.construct(Addon, [context]);
  else Addon(context);
  logger.debug(`Successfully Loaded Add-on: ${renderer}`);
}
