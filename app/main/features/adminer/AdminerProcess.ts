import { rm } from "node:fs/promises";
import { setTimeout as delay } from "node:timers/promises";
import { isOwnServer } from "../../../node/isOwnClient.ts";
import { Process, type ProcessOptions } from "../../platform/processes/Process.ts";

const startTimeoutMs = 10_000;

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

  /** If the browser opened too early, it would show an error and stay there. Another user who answers would get its key. */
  async whenAnswering(): Promise<void> {
    const signal = AbortSignal.timeout(startTimeoutMs);
    const isAnswering = () => fetch(`http://127.0.0.1:${this.port}/`, { signal }).catch(() => null);
    while (!(await isAnswering()) || !isOwnServer(this.port)) {
      if (this.errored || signal.aborted) throw new Error("The server of the database tool does not start.");
      await delay(20);
    }
  }

  override async stop(): Promise<void> {
    await super.stop();
    await rm(this.folder, { recursive: true, force: true });
  }
}
