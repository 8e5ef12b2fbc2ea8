import { spawn } from "node:child_process";
import { renameSync, rmSync } from "node:fs";
import { readdir } from "node:fs/promises";
import { dirname, join } from "node:path";
import { orvelLogger } from "../../../node/orvelLogger.ts";
import { runProgram } from "../../../node/commands/runProgram.ts";
import type { ShellApp } from "../../../shell/shell.ts";

/** Installs a downloaded release. Both steps refuse files that don't come from the maker of this application. */
export interface UpdateInstaller {
  prepare(file: string): Promise<void>;
  /** Starts the installation. It continues while the application quits, and then starts it again. */
  install(file: string): Promise<void>;
}

type App = Pick<ShellApp, "appPath" | "executablePath" | "relaunch">;

const foreignMessage = "The downloaded update isn’t signed by the maker of Orvel, so it was not installed.";

export function createInstaller(platform: string, app: App): UpdateInstaller {
  if (platform === "win32") return new WindowsInstaller(app);
  if (platform === "darwin") return new MacInstaller(app);
  return {
    prepare: () => Promise.reject(new Error("On this system, new versions come from the website.")),
    install: () => Promise.reject(new Error("On this system, new versions come from the website.")),
  };
}

/** Succeeds if the installer has a valid signature by whoever signed the running application. */
const compareSigners = `
$new = Get-AuthenticodeSignature -LiteralPath $env:ORVEL_INSTALLER
$own = Get-AuthenticodeSignature -LiteralPath $env:ORVEL_PROGRAM
if ($new.Status -ne 'Valid' -or $new.SignerCertificate.Subject -ne $own.SignerCertificate.Subject) { exit 1 }`;

class WindowsInstaller implements UpdateInstaller {
  readonly #app: App;

  constructor(app: App) {
    this.#app = app;
  }

  async prepare(file: string): Promise<void> {
    try {
      await runProgram("powershell", ["-NoProfile", "-NonInteractive", "-Command", compareSigners], {
        env: { ORVEL_INSTALLER: file, ORVEL_PROGRAM: this.#app.executablePath },
      });
    } catch (cause) {
      throw new Error(foreignMessage, { cause });
    }
  }

  async install(file: string): Promise<void> {
    await this.prepare(file);
    const { promise, resolve, reject } = Promise.withResolvers<void>();
    const installer = spawn(file, ["--updated"], { detached: true, stdio: "ignore" });
    installer.on("spawn", resolve).on("error", reject);
    await promise;
    installer.unref();
  }
}

class MacInstaller implements UpdateInstaller {
  readonly #app: App;

  constructor(app: App) {
    this.#app = app;
  }

  async prepare(file: string): Promise<void> {
    await runProgram("ditto", ["-x", "-k", file, getUnpackedPath(file)]);
    await this.#findApplication(file);
  }

  async install(file: string): Promise<void> {
    const update = await this.#findApplication(file);
    const bundle = this.#getBundle();
    await runProgram("xattr", ["-dr", "com.apple.quarantine", bundle]).catch((error: unknown) =>
      orvelLogger.warn("The quarantine of the application could not be removed.", { error }),
    );
    // The update may be on another disk, and the last step has to be quick.
    const next = `${bundle}.new`;
    await runProgram("ditto", [update, next]);
    // The application still loads modules while it quits, so they must stay until the end.
    process.once("exit", () => {
      const last = `${bundle}.old`;
      renameSync(bundle, last);
      renameSync(next, bundle);
      rmSync(last, { recursive: true, force: true });
    });
    this.#app.relaunch();
  }

  /** Returns the path of the unpacked application after checking its signature. */
  async #findApplication(file: string): Promise<string> {
    const folder = getUnpackedPath(file);
    const name = (await readdir(folder)).find((each) => each.endsWith(".app"));
    if (!name) throw new Error("The downloaded update holds no application.");
    const path = join(folder, name);
    try {
      const signature = await runProgram("codesign", ["--display", "--requirements", "-", this.#getBundle()]);
      const requirement = /^designated => (.+)$/m.exec(signature)?.[1];
      if (!requirement) throw new Error("The running application isn't signed.");
      await runProgram("codesign", ["--verify", "--deep", "--strict", `-R=${requirement}`, path]);
    } catch (cause) {
      throw new Error(foreignMessage, { cause });
    }
    return path;
  }

  #getBundle(): string {
    const bundle = /^.*?\.app(?=\/|$)/.exec(this.#app.appPath)?.[0];
    if (!bundle) throw new Error("Only an installed application can be updated.");
    return bundle;
  }
}

function getUnpackedPath(file: string): string {
  return join(dirname(file), "unpacked");
}
