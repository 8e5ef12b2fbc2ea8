import { rm } from "node:fs/promises";
import { Process, type ProcessOptions } from "../../platform/processes/Process.ts";

/** A server of PHP with the database tool. When it is stopped, its folder goes with it. */
export class AdminerProcess extends Process {
  readonly port: number;
  /** For uploads and sessions. */
  readonly folder: string;

  constructor(options: ProcessOptions, port: number, folder: string) {
    super(options);
    this.port = port;
    this.folder = folder;
  }

  override async stop(): Promise<void> {
    await super.stop();
    await rm(this.folder, { recursive: true, force: true });
  }
}
