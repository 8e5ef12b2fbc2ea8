import { randomUUID } from "node:crypto";
import { chmodSync } from "node:fs";
import { delimiter } from "node:path";
import { readSettings } from "../../shared/constants/settings.ts";
import { isOrvelBeta } from "../../shared/helpers/buildChannel.ts";
import { setProfileJunction } from "../../shared/helpers/getSafePath.ts";
import { connectBroadcast, sendIPCEvent } from "../../shared/ipc/sendIPCEvent.ts";
import { connectSiteRegistry } from "../../shared/models/Site.ts";
import { processContext, type UserInfo } from "../../shared/processContext.ts";
import type { DesktopShell } from "../../shell/shell.ts";
import { openProfileJunction } from "../../node/openProfileJunction.ts";
import { orvelLogger } from "../../node/orvelLogger.ts";
import { endServicesAtQuit, waitForStrayProcesses } from "../sites/siteProcesses/strayProcesses/strayProcesses.ts";
import { setAsideDamagedRecords } from "../platform/app/repairRecords.ts";
import { identifyDevice } from "../platform/analytics/identifyDevice.ts";
import { tellDamagedRecords } from "./tellDamagedRecords.ts";
import { trackAppOpen } from "./trackAppOpen.ts";
import { UserData } from "../platform/app/UserData.ts";
import { captureException } from "../platform/errorReporting/errorReportingClient.ts";
import { startErrorReporting } from "../platform/errorReporting/errorReporting.ts";
import { createServiceContainer } from "./createServiceContainer.ts";
import type { Services } from "./Services.ts";
import { DataUpgrader } from "../sites/registry/DataUpgrader.ts";
import { runMigrations } from "../platform/upgrades/runMigrations.ts";
import { maybeCopyBundledServices } from "../sites/servicePackages/shipped/maybeCopyBundledServices.ts";
import { readShippedVersions } from "../sites/servicePackages/readShippedVersions.ts";
import { refuseUnknownRequests } from "../platform/messages/addIpcAsyncListener.ts";
import { ThemeCop } from "../platform/theme/ThemeCop.ts";
import { SystemTrayManager } from "../platform/windows/SystemTrayManager.ts";
import { TosWindowMgr } from "../platform/windows/TosWindowMgr.ts";
import { env } from "../platform/env.ts";
import "../platform/globals.ts";
import { listenToShell } from "./listenToShell.ts";
import { loadMachineInfo, saveMachineInfo } from "./machineInfo.ts";
import { MainWindow } from "./MainWindow.ts";
import { moduleResolutionMain } from "../platform/addons/moduleResolutionMain.ts";
import { Phases } from "../../node/Phases.ts";
import { iconPath, manifest, shellPaths } from "../../node/places.ts";
import { QuitSequence } from "./QuitSequence.ts";
import { recover } from "./recover.ts";
import { configureRuntimeOptions } from "./runtimeOptions.ts";
import { openToWindows } from "./openToWindows.ts";
import { offerNativeBuild } from "./offerNativeBuild.ts";

const logger = orvelLogger.child({ thread: "main", class: "main" });

/**
 * The complete start. The order matters, because each step may depend on all earlier ones. Only the instance that holds
 * the lock gets here.
 */
export async function startApplication(desktopShell: DesktopShell): Promise<void> {
  const phases = new Phases();
  phases.done("modules");

  processContext.shellPaths = shellPaths;
  processContext.homePath = env.userHome;
  processContext.orvelVersion = manifest.version;
  processContext.preferredVersions = readShippedVersions(shellPaths.resourcesPath);
  closeSettingsToOthers();
  UserData.secrets = desktopShell.secrets;
  const damagedRecords = setAsideDamagedRecords();
  UserData.onSetAside = (path) => tellDamagedRecords(desktopShell, [path]);
  processContext.machineInfo = loadMachineInfo();
  setProfileJunction(openProfileJunction());
  configureRuntimeOptions();
  moduleResolutionMain();
  watchForFailures();
  phases.done("records");

  const container = createServiceContainer({ desktopShell, env });
  refuseUnknownRequests(desktopShell.messages);
  connectBroadcast({
    toWindow: (channel, args) => {
      if (channel === "refreshSites") globalThis.mainWindow?.sendPacedJson(channel, args);
      else globalThis.mainWindow?.sendJson(channel, args);
    },
    // Events may come from a site's running operation. Operations that their listeners start must still wait.
    toMainProcess: (channel, args) =>
      container.get("siteQueue").runOutside(() => desktopShell.messages.emitJson(channel, args)),
  });
  startErrorReporting(desktopShell.messages);
  connectSiteRegistry((id) => container.get("siteData").getSite(id));
  processContext.userInfo = readUserInfo(container.services);
  sendIPCEvent("updateSentryUser");

  desktopShell.menus.setContextMenu({ copy: true, inspect: readSettings(UserData, "addon-development").enabled });
  container.get("appEvent").listen();
  globalThis.sessionId = randomUUID();
  globalThis.updater = container.get("updater");
  globalThis.localhostRouting = readSettings(UserData, "router").mode === "localhost";
  env.errorReporting = UserData.get("error-reporting", { enabled: null });
  if (isOrvelBeta()) env.errorReporting.enabled = true;
  phases.done("services");

  desktopShell.app.registerScheme("tarnwell-orvel");
  if (!readSettings(UserData, "hardware-acceleration").enabled) desktopShell.app.disableHardwareAcceleration();
  const themeCop = ThemeCop.start({ userData: UserData, sendIPCEvent, theme: desktopShell.theme });
  globalThis.mainWindow = null;
  globalThis.quitFlags = { willQuitApp: false };
  globalThis.appReady = false;

  if (process.platform === "win32") process.chdir(env.userHome);
  putSystemToolsFirst();

  const analyticsV2 = container.get("analyticsV2");
  const quitSequence = new QuitSequence({
    analyticsV2,
    desktopShell,
    userData: UserData,
    siteStatuses: () => Object.values(container.get("siteProcessManager").getSiteStatuses()),
    destroyServices: async () => {
      await container.destroyAll(5000);
      endServicesAtQuit();
    },
    logger,
  });
  const tosWindowMgr = new TosWindowMgr(container.services);
  const systemTray = new SystemTrayManager({
    desktopShell,
    userData: UserData,
    showMainWindow: () => mainWindow.show(),
    quit: () => desktopShell.app.quit(),
    iconPath,
  });
  const mainWindow = new MainWindow({
    analyticsV2,
    appMenu: container.get("appMenu"),
    desktopShell,
    themeCop,
    quitSequence,
    systemTray,
    tosWindowMgr,
  });
  openToWindows({
    addonDevelopment: container.get("addonDevelopment"),
    appMenu: container.get("appMenu"),
    appState: container.get("appState"),
    cliInstaller: container.get("cliInstaller"),
    desktopShell,
    env,
    sitesOrganization: container.get("sitesOrganization"),
    themeCop,
    updater: container.get("updater"),
    workspaceCache: container.get("workspaceCache"),
  });
  listenToShell({
    desktopShell,
    mainWindow,
    quitSequence,
    systemTray,
    deepLink: container.get("deepLink"),
    updater: container.get("updater"),
  });

  upgradeRecords(container.services);
  recover(container.services, "beforeSitesStart");
  await copyShippedServices();
  loadAddons(container.services);
  container
    .get("cliSocket")
    .start()
    .catch((error: unknown) => logger.error("Failed to start CLI socket server", { error }));
  phases.done("desktop");

  await desktopShell.app.whenReady();
  await offerNativeBuild(container.services);
  phases.done("ready");
  globalThis.appReady = true;
  migrateRecords();
  void waitForStrayProcesses();
  identifyDevice(logger);
  rememberVersion();
  trackAppOpen(container.services);
  const acceptance = tosWindowMgr.checkForAcceptedTerms();
  const openFirstWindow = () => {
    mainWindow.open();
    globalThis.tosWindow?.close();
    systemTray.sync();
  };
  // Everything below has to run even if nobody answers.
  if (tosWindowMgr.isBlockingOtherWindows) void acceptance.then(openFirstWindow);
  else openFirstWindow();
  phases.done("window");
  void container.get("graphql").start();
  logger.info(`Started in ${phases.toString()}`);
  tellDamagedRecords(desktopShell, damagedRecords);
  recover(container.services, "afterFirstWindow");
}

/** People may have made the folder themselves, for example to put an add-on there, and then everyone can read it. */
function closeSettingsToOthers(): void {
  try {
    chmodSync(shellPaths.userDataPath, 0o700);
  } catch (error) {
    // Some external drives have no rights.
    logger.warn("Other users of this machine may be able to read the settings.", { error });
  }
}

function watchForFailures(): void {
  process.on("uncaughtException", (error) => logger.error("Uncaught Exception.", { error }));
  process.on("unhandledRejection", (reason) => {
    const eventId = captureException(reason);
    logger.warn("Unhandled Rejection.", { reason, eventId });
  });
  process.on("warning", (warning) => logger.info("Warning:", { warning }));
}

/** The accounts that were signed in when the application last ran. */
function readUserInfo({ workspaceCache }: Services): UserInfo {
  const user = workspaceCache.getProfiles("user");
  const hubUser = workspaceCache.getProfiles("hub")?.[0];
  return {
    ...(user?.email && { email: user.email, tarnwellEmail: user.email }),
    ...(hubUser?.email && { hubEmail: hubUser.email }),
  };
}

/** Otherwise, programs with the same names from other software might run instead of the system's. */
function putSystemToolsFirst(): void {
  const folder = process.platform === "win32" ? `${process.env.SystemRoot}\\System32` : "/usr/local/bin";
  process.env.PATH = [folder, process.env.PATH].filter(Boolean).join(delimiter);
}

/** Only log errors here: the application has to open even if the disk is full, so that the user can delete sites. */
function upgradeRecords(services: Services): void {
  try {
    new DataUpgrader(services).runUpgrades();
  } catch (error) {
    logger.error("The records could not be brought up to date.", { error, eventId: captureException(error) });
  }
}

async function copyShippedServices(): Promise<void> {
  try {
    await maybeCopyBundledServices();
  } catch (error) {
    logger.error("Not all shipped services could be copied.", { error, eventId: captureException(error) });
  }
}

function loadAddons({ addonLoader }: Services): void {
  try {
    addonLoader.loadAddonsInRepos();
  } catch (error) {
    logger.error("The add-ons could not be loaded.", { error });
  }
}

function migrateRecords(): void {
  try {
    runMigrations();
  } catch (error) {
    logger.error("Not all migrations have run.", { error, eventId: captureException(error) });
  }
}

function rememberVersion(): void {
  const { machineInfo, orvelVersion } = processContext;
  if (!machineInfo || machineInfo.version === orvelVersion) return;
  machineInfo.version = orvelVersion;
  saveMachineInfo(machineInfo);
}
