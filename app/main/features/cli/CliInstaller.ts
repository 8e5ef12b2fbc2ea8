import { existsSync } from "node:fs";
import { mkdir, readFile, rm } from "node:fs/promises";
import { delimiter, join, resolve } from "node:path";
import { trackTask } from "../../../shared/analytics/trackTask.ts";
import type { Logger } from "../../../shared/logging.ts";
import { processContext } from "../../../shared/processContext.ts";
import { escapeDoubleQuoted } from "../../../node/commands/escapeDoubleQuoted.ts";
import { replaceFile } from "../../../node/files/replaceFile.ts";
import { getServiceContainer } from "../../platform/serviceContainer/getServiceContainer.ts";
import type { SitesFloor } from "../../sites/SitesFloor.ts";
import { addToShellProfile, removeFromShellProfiles } from "./shellProfiles.ts";
import { addToWindowsPath, removeFromWindowsPath } from "./windowsPath.ts";

type Collaborators = Pick<SitesFloor, "analyticsV2" | "env" | "orvelLogger">;

export interface CliInstallInfo {
  installed: boolean;
  installPath: string;
  /** As this process sees it. A change of the search path shows only after the next login. */
  onPath: boolean;
}

const isWindows = process.platform === "win32";
const templateName = isWindows ? "orvel-cli.bat" : "orvel-cli.sh";
const launcherName = isWindows ? "orvelwp.bat" : "orvelwp";

/** Code that loads this module by itself asks its default export. */
// oxlint-disable-next-line import/no-default-export
export default {
  getInfo: () => getCliInstaller().getInfo(),
  install: () => getCliInstaller().install(),
  uninstall: () => getCliInstaller().uninstall(),
};

function getCliInstaller(): CliInstaller {
  return getServiceContainer<SitesFloor & { cliInstaller: CliInstaller }>().get("cliInstaller");
}

/** Puts the command `orvelwp` on the user's machine and takes it away again. */
export class CliInstaller {
  readonly #services: Collaborators;
  readonly #logger: Logger;

  constructor(services: Collaborators) {
    this.#services = services;
    this.#logger = services.orvelLogger.child({ thread: "main", class: "CliInstaller" });
  }

  getInfo(): CliInstallInfo {
    const installPath = join(processContext.shellPaths!.userDataPath, "bin");
    const isInstallPath = (folder: string) =>
      isWindows ? folder.toLowerCase() === installPath.toLowerCase() : resolve(folder) === installPath;
    return {
      installed: existsSync(join(installPath, launcherName)),
      installPath,
      onPath: (process.env.PATH ?? "").split(delimiter).some(isInstallPath),
    };
  }

  install(): Promise<CliInstallInfo> {
    return this.#track("v2_cli_install", async (installPath) => {
      const launcher = await this.#createLauncher();
      await mkdir(installPath, { recursive: true });
      replaceFile(join(installPath, launcherName), launcher, { mode: 0o700 });
      if (isWindows) await addToWindowsPath(installPath, this.#logger);
      else addToShellProfile(installPath, this.#services.env.userHome, this.#logger);
      this.#logger.verbose(`Installed Orvel CLI to ${installPath}`);
    });
  }

  uninstall(): Promise<CliInstallInfo> {
    return this.#track("v2_cli_uninstall", async (installPath) => {
      await rm(installPath, { recursive: true, force: true });
      if (isWindows) await removeFromWindowsPath(installPath, this.#logger);
      else removeFromShellProfiles(installPath, this.#services.env.userHome, this.#logger);
      this.#logger.verbose(`Removed Orvel CLI from ${installPath}`);
    });
  }

  async #track(event: string, change: (installPath: string) => Promise<void>): Promise<CliInstallInfo> {
    await trackTask(this.#services.analyticsV2, event, {}, () => change(this.getInfo().installPath));
    return this.getInfo();
  }

  /**
   * Only the first occurrence of each placeholder is replaced. The launcher compares with the second one to see whether
   * it is installed.
   */
  async #createLauncher(): Promise<string> {
    const clientFolder = join(processContext.shellPaths!.appPath, "cli");
    const templatePath = join(clientFolder, templateName);
    if (!existsSync(templatePath)) throw new Error(`Could not find the CLI launcher to install at ${clientFolder}.`);
    const quote = (path: string) => (isWindows ? path.replaceAll("%", "%%") : escapeDoubleQuoted(path));
    return (await readFile(templatePath, "utf8"))
      .replace("__ORVELWP_APP_BINARY__", () => quote(this.#services.env.shellExecutablePath))
      .replace("__ORVELWP_CLI_SCRIPT__", () => quote(join(clientFolder, "orvelwp.js")));
  }
}
