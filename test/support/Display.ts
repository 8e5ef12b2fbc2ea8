/*
 * Runs an Xvfb server as a child process and keeps its display name until disposal kills it.
 */
import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import type { Readable } from "node:stream";

/** A screen of its own that nobody sees, for tests with real windows. */
export class Display {
  readonly name: string;
  readonly #server: ChildProcess;

  private constructor(name: string, server: ChildProcess) {
    this.name = name;
    this.#server = server;
  }

  static async start(): Promise<Display> {
    const server = spawn("Xvfb", ["-displayfd", "3", "-screen", "0", "1400x900x24", "-nolisten", "tcp"], {
      stdio: ["ignore", "ignore", "ignore", "pipe"],
    });
    // The server chooses a free display number itself and writes it to descriptor 3, so "99\n"
    // becomes the name ":99".
    const [number] = (await once(server.stdio[3] as Readable, "data")) as [Buffer];
    return new Display(`:${number.toString().trim()}`, server);
  }

  async [Symbol.asyncDispose](): Promise<void> {
    this.#server.kill();
    // An exit event that has already passed does not come again, so waiting for it would hang.
    if (this.#server.exitCode === null) await once(this.#server, "exit");
  }
}
