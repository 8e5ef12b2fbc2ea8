import React from "react";
import { Link, NavLink, Route, Router } from "react-router-dom";
import { HooksRenderer } from "../../shared/hooks/HooksRenderer.ts";
import { type AddonStorage, createAddonStorage } from "../../shared/helpers/createAddonStorage.ts";
import { sendIPCEvent } from "../../shared/ipc/sendIPCEvent.ts";
import type { ProcessContext } from "../../shared/processContext.ts";
import type { BlockingPageShell } from "../../shell/shell.ts";
import { pageContext } from "../_helpers/pageContext.ts";
import type { RootStore } from "../_stores/RootStore.ts";
import { fileSystem } from "./fileSystem.ts";

interface Notifier {
  /** `open` is a web address that opens when the user clicks the notification. */
  notify(notification: { title: string; message: string; open?: string }): void;
}

/** What an add-on's window entry receives when it starts. */
export interface WindowAddonContext {
  environment: { appPath: string; userHome: string; version: string; userDataPath: string };
  process: unknown;
  desktopShell: BlockingPageShell;
  /** Functions of the main process. Each call blocks the window until the answer arrives. */
  fileSystem: object;
  fileSystemToolkit: object;
  notifier: Notifier;
  UI: typeof React;
  UIRouter: { Router: typeof Router; Route: typeof Route; Link: typeof Link; NavLink: typeof NavLink };
  events: { send: typeof sendIPCEvent };
  store: RootStore;
  hooks: typeof HooksRenderer;
  storage: AddonStorage;
}

const desktopShell = window.desktopShell as BlockingPageShell;
const fileSystemToolkit = desktopShell.remote("fileSystemToolkit");
const userData = desktopShell.remote<Parameters<typeof createAddonStorage>[0]>("UserData");
const notifier = desktopShell.remote<Notifier>("notifier");

export function createWindowContext(addonName: string, store: RootStore): WindowAddonContext {
  const { shellPaths, homePath, orvelVersion } = pageContext.processContext as ProcessContext;
  const { appPath, userDataPath } = shellPaths;
  return {
    environment: { appPath, userHome: homePath, version: orvelVersion, userDataPath },
    process: globalThis.process,
    desktopShell,
    fileSystem,
    fileSystemToolkit,
    notifier,
    UI: React,
    UIRouter: { Router, Route, Link, NavLink },
    events: { send: sendIPCEvent },
    store,
    hooks: HooksRenderer,
    storage: createAddonStorage(userData, addonName),
  };
}
