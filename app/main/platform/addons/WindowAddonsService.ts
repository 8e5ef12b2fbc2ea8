/*
 * Listening gives windows a set of main-process functions and an "addons" source, which lists
 * script names for the main window and answers reads by name. A read is either bundled from a
 * window entry or taken from the add-on's folder on disk. Nothing is kept between calls: the app
 * state is consulted anew, so a change in the enabled add-ons shows at the next list or read.
 */
import { readFile } from "node:fs/promises";
import os from "node:os";
import path, { join, sep } from "node:path";
import { getAddonKey, isBundledAddon } from "../../../shared/constants/addons.ts";
import { windowNodeModules } from "../../../shared/constants/windowNodeModules.ts";
import { hasCode } from "../../../shared/helpers/hasCode.ts";
import type { AddonRecord } from "../../../shared/types/AddonRecord.ts";
import type { PlatformFloor } from "../PlatformFloor.ts";
import { showNotification } from "../messages/showNotification.ts";
import { bundleWindowEntry } from "./bundleWindowEntry.ts";
import { fileSystemToolkit } from "./fileSystem.ts";
import { windowFileSystem } from "./windowFileSystem.ts";

type Collaborators = Pick<PlatformFloor, "appState" | "desktopShell">;

const notifier = {
  notify: ({ title, message, open }: { title: string; message: string; open?: string }) =>
    showNotification({ title, body: message, silent: true, click: open }),
};

/**
 * Brings add-ons into the main window: their window entries as scripts, their other files, such as pictures, and the
 * functions of the main process that they may call there.
 */
export class WindowAddonsService {
  readonly #services: Collaborators;

  constructor(services: Collaborators) {
    this.#services = services;
  }

  listen(): void {
    const { remote, windows } = this.#services.desktopShell;
    remote.expose("fileSystem", windowFileSystem, Object.keys(windowFileSystem));
    remote.expose("fileSystemToolkit", fileSystemToolkit, ["exists", "read", "write", "move", "remove", "find"]);
    const { os: osMembers, path: pathMembers } = windowNodeModules;
    remote.expose("os", os, [...osMembers.values, ...osMembers.functions]);
    remote.expose("path", path, [...pathMembers.values, ...pathMembers.functions]);
    remote.expose("notifier", notifier, ["notify"]);
    windows.serve("addons", {
      read: (name) => this.read(name),
      listScripts: (window) =>
        window === globalThis.mainWindow ? this.#findWindowAddons().map((addon) => `${getAddonKey(addon)}.js`) : [],
    });
  }

  /** An add-on `notes@1.0.0` has the script `notes@1.0.0.js` and files such as `notes@1.0.0/icon.png`. */
  async read(name: string): Promise<Buffer | string | null> {
    // Scripts come only from add-ons that are on. The plain files below are looked up among all
    // add-ons in the state, on or off.
    const script = this.#findWindowAddons().find((addon) => `${getAddonKey(addon)}.js` === name);
    if (script) return await bundleWindowEntry(script);

    const { addons } = this.#services.appState.getState();
    const addon = addons.find((each) => name.startsWith(`${getAddonKey(each)}/`));
    if (!addon) return null;
    const file = join(addon.addonDir, name.slice(getAddonKey(addon).length));
    if (!file.startsWith(addon.addonDir + sep)) return null;
    try {
      return await readFile(file);
    } catch (error) {
      if (hasCode(error, "ENOENT", "EISDIR", "ENOTDIR")) return null;
      throw error;
    }
  }

  #findWindowAddons(): AddonRecord[] {
    // Bundled add-ons count without an entry in `enabledAddons`. For others, having the key is
    // enough, whatever its value.
    const { addons, enabledAddons } = this.#services.appState.getState();
    return addons.filter(
      ({ name, renderer }) => renderer && (isBundledAddon(name) || Object.hasOwn(enabledAddons, name)),
    );
  }
}
