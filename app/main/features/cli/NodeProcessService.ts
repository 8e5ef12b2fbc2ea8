/*
 * Starts the given command with Node's own `spawn` and hands the child to a `ChildProcessSession`.
 * What `spawn` throws at once is logged, then thrown again with the first error as its cause.
 */
import { spawn } from "node:child_process";
import type { Logger } from "../../../shared/logging.ts";
import type { SitesFloor } from "../../sites/SitesFloor.ts";
import type { WpCliSpawnDescriptor } from "../../sites/wordpress/WpCliService.ts";
import { ChildProcessSession } from "./ChildProcessSession.ts";
import type { IProcessService, PipeSession } from "./commandSessions.ts";

/** Runs WP-CLI on pipes, for scripts: without colours, and with errors kept apart from the output. */
export class NodeProcessService implements IProcessService {
  readonly #logger: Logger;

  constructor({ orvelLogger }: Pick<SitesFloor, "orvelLogger">) {
    this.#logger = orvelLogger.child({ thread: "main", class: "NodeProcessService" });
  }

  spawn({ command, args, cwd, env }: WpCliSpawnDescriptor): PipeSession {
    try {
      // Outside Windows, `detached` makes the program the leader of its own process group, so one
      // signal can reach it and its children.
      return new ChildProcessSession(
        spawn(command, args, { cwd, env, windowsHide: true, detached: process.platform !== "win32" }),
      );
    } catch (error) {
      this.#logger.error("Failed to spawn WP-CLI process", { command, error });
      throw new Error(`Failed to start WP-CLI: ${(error as Error).message}`, { cause: error });
    }
  }
}
