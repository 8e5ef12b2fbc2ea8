import type { ExecFileOptions } from "node:child_process";
import { join, resolve } from "node:path";
import { cmdEscape } from "../../../shared/helpers/escapeArguments.ts";
import { formatHomePath } from "../../../shared/helpers/formatHomePath.ts";
import type { IpcEvents } from "../../../shared/ipc/messages.ts";
import type { Logger } from "../../../shared/logging.ts";
import { execPromise } from "../../../node/commands/execPromise.ts";
import type { SitesFloor } from "../../sites/SitesFloor.ts";

type Collaborators = Pick<SitesFloor, "desktopShell" | "orvelLogger"> &
  Partial<Pick<SitesFloor, "addIpcAsyncListener">>;

/** Opens sites in Visual Studio Code. */
export class VSCodeService {
  readonly #services: Collaborators;
  readonly #logger: Logger;

  constructor(services: Collaborators) {
    this.#services = services;
    this.#logger = services.orvelLogger.child({ thread: "main", class: "VSCodeService" });
  }

  listen(): void {
    const { addIpcAsyncListener, desktopShell } = this.#services;
    if (!addIpcAsyncListener) return;
    desktopShell.messages.on("vsCode:launch", (_event, ...[site]: IpcEvents["vsCode:launch"]) => {
      if (site.path) void this.openInVsCode(site.path);
    });
    addIpcAsyncListener("vsCode:isInstalled", () => this.isInstalled());
  }

  async isInstalled(): Promise<boolean> {
    const limit = { timeout: 30_000 };
    const isMacOs = process.platform === "darwin";
    const search = isMacOs ? execPromise("open", ["-Ra", "Visual Studio Code"], limit) : runCode(["--version"], limit);
    return await search.then(
      () => true,
      () => false,
    );
  }

  /** Does nothing when the editor isn't installed. Doesn't wait until it is open. */
  async openInVsCode(projectDir: string): Promise<void> {
    if (!(await this.isInstalled())) return;
    const folder = resolve(formatHomePath(projectDir));
    const webRoot = join(folder, "app", "public");
    const isMacOs = process.platform === "darwin";
    const macOsArguments = ["-n", "-b", "com.microsoft.VSCode", "--args", webRoot];
    // The editor's terminals inherit this, and what people run there is not part of this application.
    const env = { ...process.env, NODE_ENV: undefined, NODE_COMPILE_CACHE: undefined };
    const opening = isMacOs ? execPromise("open", macOsArguments, { env }) : runCode(["-n", webRoot], { env });
    opening.then(
      () => this.#logger.info(`Opening project directory in VS Code: ${folder}`),
      (error: Error) => this.#logger.error(`Failed to open VS Code: ${error.message}`),
    );
  }
}

function runCode(args: string[], options?: ExecFileOptions): Promise<string> {
  if (process.platform !== "win32") return execPromise("code", args, options);
  // On Windows `code` is a batch file, which only the command interpreter can run.
  return execPromise(["code", ...args.map(cmdEscape)].join(" "), [], { ...options, shell: true });
}
