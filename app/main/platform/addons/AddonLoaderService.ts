import { mkdirSync, readdirSync, statSync } from "node:fs";
import { createRequire } from "node:module";
import { join, sep } from "node:path";
import { BUNDLED_ADDON_PATH, isBundledAddon } from "../../../shared/constants/addons.ts";
import { getSafePath } from "../../../shared/helpers/getSafePath.ts";
import { introduceAddon, runAddonCode } from "../../../shared/hooks/addonCode.ts";
import { processContext } from "../../../shared/processContext.ts";
import type { AddonRecord } from "../../../shared/types/AddonRecord.ts";
import { compareVersionWithBuild } from "../../../node/compareVersions.ts";
import { describeReason } from "../../../node/describeReason.ts";
import { orvelLogger } from "../../../node/orvelLogger.ts";
import { workerAppState } from "../workers/workerAppState.ts";
import { UserData } from "../app/UserData.ts";
import type { PlatformFloor } from "../PlatformFloor.ts";
import { type AddonContext, createAddonContext } from "./AddonContext.ts";
import { loadAddonModule } from "./loadAddonModule.ts";
import { readAddon } from "./readAddon.ts";

/** Workers have none of these services. */
type Collaborators = Partial<Pick<PlatformFloor, "addonInstaller" | "addonWatch" | "appState" | "featureFlags">>;

const require = createRequire(import.meta.url);
const logger = orvelLogger.child({ thread: "main", class: "AddonLoaderService" });

/** Finds the add-ons and starts the enabled ones. Service packages are add-ons too, and they always run. */
export class AddonLoaderService {
  /** Add-ons whose main entry was started, including service packages. */
  loadedAddons: AddonRecord[] = [];
  readonly #services: Collaborators;
  #isFirstLoad = true;

  constructor(services: Collaborators) {
    this.#services = services;
  }

  /** The folders that contain add-ons. If two folders have the same add-on and version, the earlier folder wins. */
  get addonRepos(): string[] {
    const { appPath, userDataPath } = processContext.shellPaths!;
    const userFolder = getSafePath(userDataPath);
    const { loadBundledAddons } = UserData.get("bundled-addons-settings", { loadBundledAddons: true });
    return [
      join(userFolder, "addons"),
      join(userFolder, "vuzereror-services"),
      ...(loadBundledAddons ? [join(appPath, BUNDLED_ADDON_PATH)] : []),
    ];
  }

  get enabledAddons(): Partial<Record<string, boolean>> {
    return this.#services.appState?.getState().enabledAddons ?? workerAppState.enabledAddons ?? {};
  }

  get addonContext(): AddonContext {
    return createAddonContext();
  }

  isAddonLoaded(name: string, version: string): boolean {
    return this.loadedAddons.some(
      (loaded) =>
        loaded.name === name &&
        withoutBuild(loaded.version) === withoutBuild(version) &&
        compareVersionWithBuild(loaded.version, version) >= 0,
    );
  }

  /**
   * Returns one add-on for each folder name and version: the one with the highest build number. Call this again after
   * service packages were installed, so that they register. All other add-ons start only in the first load, because
   * changes to them take effect at the next start.
   */
  loadAddonsInRepos(): AddonRecord[] {
    this.loadedAddons = this.loadedAddons.filter((addon) => !isCoreService(addon));
    const chosen = new Map<string, AddonRecord>();
    for (const repo of this.addonRepos) {
      for (const entryName of listFolder(repo)) {
        const addon = this._loadAddon(repo, entryName);
        if (!addon) continue;
        const key = `${entryName}@${withoutBuild(addon.version)}`;
        const other = chosen.get(key);
        if (!other || compareVersionWithBuild(addon.version, other.version) > 0) chosen.set(key, addon);
      }
    }
    const addons = [...chosen.values()];
    this.#publish(addons);
    this.#isFirstLoad = false;
    return addons;
  }

  /** Returns false if there is no usable add-on. One that fails to start is still listed, so users can remove it. */
  _loadAddon(repo: string, entryName: string): AddonRecord | false {
    const addonDir = join(repo, entryName);
    try {
      if (!statSync(addonDir).isDirectory()) return false;
      const addon = readAddon(addonDir);
      if (addon.main) this.#start(addon, addon.main);
      return isCoreService(addon) ? hide(addon) : addon;
    } catch (error) {
      logger.info((error as Error).message, { addonDir });
      return false;
    }
  }

  #start(addon: AddonRecord, entry: string): void {
    const { name, version } = addon;
    if (!isCoreService(addon) && !this.#isWanted(addon)) {
      logger.info(`Add-on not enabled: ${name}`);
    } else if (this.isAddonLoaded(name, version)) {
      logger.info(`Add-on already loaded: ${name} ${version}`);
    } else if (!isCoreService(addon) && !this.#isFirstLoad) {
      logger.info(`Add-on starts with the next start of Orvel: ${name} ${version}`);
    } else {
      try {
        introduceAddon(addon);
        if (isCoreService(addon)) this.#run(addon, entry);
        else runAddonCode(name, () => this.#run(addon, entry));
      } catch (error) {
        logger.error(`Error Loading Add-on: ${entry}`, { error });
        if (!isCoreService(addon)) this.#handleFailure(addon, error);
      }
    }
  }

  /** What is not among the loaded add-ons is switched off. */
  #handleFailure(addon: AddonRecord, error: unknown): void {
    const others = this.loadedAddons.filter((loaded) => loaded !== addon);
    const isStaying = this.#services.addonWatch?.handleFailure(addon.name, describeReason(error));
    this.loadedAddons = isStaying ? [...others, addon] : others;
  }

  #run(addon: AddonRecord, entry: string): void {
    const main = findModule(entry);
    if (!main) throw new Error(`Add-on main file does not exist: ${entry}`);
    logger.info(`Loading Add-on: ${main}`);
    const exported = loadAddonModule(addon.addonDir, main) as { default?: unknown } | undefined;
    const Addon = exported?.default || exported;
    if (typeof Addon !== "function") throw new Error(`Add-on does not export a function/class: ${main}`);
    this.loadedAddons.push(addon);
    const context = createAddonContext(addon.name);
    // Arrow functions have no prototype. They can be called, but not constructed.
    if (Addon.prototype) Reflect.construct(Addon, [context]);
    else Addon(context);
    logger.info(`Successfully Loaded Add-on: ${main}`);
  }

  #isWanted({ name }: AddonRecord): boolean {
    const enabled = this.enabledAddons;
    return isBundledAddon(name) || (Object.hasOwn(enabled, name) && Boolean(enabled[name]));
  }

  #publish(addons: AddonRecord[]): void {
    const { addonInstaller, appState } = this.#services;
    if (!this.#isFirstLoad) {
      appState?.setState({ addons });
      return;
    }
    // Add-ons without a main entry run only in the window.
    const forWindow = addons.filter((addon) => !addon.main && this.#isWanted(addon));
    const loadedAddons = [...this.loadedAddons, ...forWindow].filter((addon) => !isCoreService(addon));
    addonInstaller?.setEnabledAddons(Object.fromEntries(loadedAddons.map(({ name }) => [name, true])));
    appState?.setState({ addons, loadedAddons });
  }
}

/** Service packages run without being enabled, and users don't see them in the list of running add-ons. */
function isCoreService({ addonDir }: AddonRecord): boolean {
  const { resourcesPath, userDataPath } = processContext.shellPaths!;
  return [resourcesPath, getSafePath(userDataPath)].some((folder) =>
    addonDir.startsWith(join(folder, "vuzereror-services") + sep),
  );
}

/** Keeps service packages out of the list of installed add-ons, where users could switch them off and remove them. */
function hide(addon: AddonRecord): AddonRecord {
  return { ...addon, orvel: { ...(addon.orvel as object | undefined), hidden: true } };
}

/** The entry of a package may also be a folder, or a file without its ending. */
function findModule(entry: string): string | undefined {
  try {
    return require.resolve(entry);
  } catch {
    return undefined;
  }
}

function withoutBuild(version: string): string {
  return version.split("+")[0]!;
}

/** Creates the folder if it is missing. */
function listFolder(path: string): string[] {
  try {
    mkdirSync(path, { recursive: true });
    // Packages that are still being unpacked or copied have names that start with a dot.
    return readdirSync(path).filter((name) => !name.startsWith("."));
  } catch (error) {
    logger.warn(`Add-ons can't be read from ${path}`, { error });
    return [];
  }
}
