/*
 * Opens a pseudo-terminal for a command and wraps it in a `PtySession`, which the caller gets once
 * the terminal library has loaded. A library that fails to load is logged and reported like a
 * failed start.
 */
import type { Logger } from "../../../shared/logging.ts";
import type { SitesFloor } from "../../sites/SitesFloor.ts";
import type { IPtyService, TerminalDescriptor, TerminalSession } from "./commandSessions.ts";
import { PtySession } from "./PtySession.ts";

/** Runs WP-CLI under a pseudo-terminal, for people: with colours, tables and pages. */
export class NodePtyService implements IPtyService {
  readonly #logger: Logger;

  constructor({ orvelLogger }: Pick<SitesFloor, "orvelLogger">) {
    this.#logger = orvelLogger.child({ thread: "main", class: "NodePtyService" });
  }

  async spawn({ command, args, ...options }: TerminalDescriptor): Promise<TerminalSession> {
    try {
      // Loaded late, since few people ever need it.
      const { spawn } = await import("@lydell/node-pty");
      // `encoding: null` makes the output arrive as bytes, which `PtySession` relies on. `options`
      // still holds the folder, the environment and the size.
      return new PtySession(spawn(command, args, { ...options, name: "xterm-256color", encoding: null }));
    } catch (error) {
      this.#logger.error("Failed to spawn PTY process", { command, error });
      throw new Error(`Failed to start a terminal session: ${(error as Error).message}`, { cause: error });
    }
  }
}
