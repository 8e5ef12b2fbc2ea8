import { rm } from "node:fs/promises";
import { Process, type ProcessOptions } from "../../platform/processes/Process.ts";

/** PHP's own web server with the database tool. Stopping it also deletes its folder. */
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
