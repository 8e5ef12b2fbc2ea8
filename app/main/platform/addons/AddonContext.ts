import { HooksMain } from "../../../shared/hooks/HooksMain.ts";
import { type AddonStorage, createAddonStorage } from "../../../shared/helpers/createAddonStorage.ts";
import { sendIPCEvent } from "../../../shared/ipc/sendIPCEvent.ts";
import { processContext, type ProcessContext } from "../../../shared/processContext.ts";
import type { DesktopShell } from "../../../shell/shell.ts";
import { showNotification } from "../messages/showNotification.ts";
import { UserData } from "../app/UserData.ts";
import { getServiceContainer } from "../serviceContainer/getServiceContainer.ts";
import { fileSystem, fileSystemToolkit } from "./fileSystem.ts";

/** What an add-on's main entry receives when it starts. */
export interface AddonContext {
  environment: { appPath: string; userHome: string; version: string; userDataPath: string };
  /** Node's `process` object, extended with the application's paths and version. */
  process: NodeJS.Process & Partial<ProcessContext>;
  desktopShell: DesktopShell;
  fileSystem: typeof fileSystem;
  fileSystemToolkit: typeof fileSystemToolkit;
  notifier: { notify(notification: { title: string; message: string; open?: string }): void };
  events: { send: typeof sendIPCEvent };
  storage: AddonStorage;
  hooks: typeof HooksMain;
}

/** Without a name, the add-on has no storage: `get` returns null and `set` does nothing. */
export function createAddonContext(addonName?: string): AddonContext {
  const { shellPaths, homePath, orvelVersion } = processContext as ProcessContext;
  const { appPath, userDataPath } = shellPaths;
  return {
    environment: { appPath, userHome: homePath, version: orvelVersion, userDataPath },
    process: processWithContext,
    desktopShell: getServiceContainer().services.desktopShell,
    fileSystem,
    fileSystemToolkit,
    notifier: { notify: ({ title, message, open }) => showNotification({ title, body: message, click: open }) },
    events: { send: sendIPCEvent },
    storage: addonName === undefined ? { get: () => null, set: () => {} } : createAddonStorage(UserData, addonName),
    hooks: HooksMain,
  };
}

const processWithContext = new Proxy(process, {
  get: (target, name) => Reflect.get(Object.hasOwn(processContext, name) ? processContext : target, name),
}) as AddonContext["process"];
