import type { ChildProcessWithoutNullStreams } from "node:child_process";
import { signalTree } from "../../platform/processes/processTree.ts";
import type { PipeSession, SessionEnd } from "./commandSessions.ts";

/** A program on ordinary pipes, in a process group of its own. */
export class ChildProcessSession implements PipeSession {
  readonly #child: ChildProcessWithoutNullStreams;
  readonly #end = Promise.withResolvers<SessionEnd>();
  #hasEnded = false;

  constructor(child: ChildProcessWithoutNullStreams) {
    this.#child = child;
    child.on("error", () => this.#end.resolve({ exitCode: 1 }));
    // Unlike "exit", this event comes after all output has been read.
    child.on("close", (code, signal) => {
      this.#hasEnded = true;
      this.#end.resolve(signal ? { exitCode: 1, signal: 1 } : { exitCode: code ?? 0 });
    });
    // Programs may stop reading at any time.
    child.stdin.on("error", () => undefined);
  }

  onStdout(callback: (data: Buffer) => void): void {
    this.#child.stdout.on("data", callback);
  }

  onStderr(callback: (data: Buffer) => void): void {
    this.#child.stderr.on("data", callback);
    // A missing program is reported only after the start.
    this.#child.on("error", ({ message }) => callback(Buffer.from(`Failed to start WP-CLI: ${message}\n`)));
  }

  onExit(callback: (end: SessionEnd) => void): void {
    void this.#end.promise.then(callback);
  }

  async write(data: Buffer): Promise<void> {
    const { stdin } = this.#child;
    if (stdin.writable) await new Promise((taken) => stdin.write(data, taken));
  }

  endInput(): void {
    if (this.#child.stdin.writable) this.#child.stdin.end();
  }

  pause(): void {
    this.#child.stdout.pause();
    this.#child.stderr.pause();
  }

  resume(): void {
    this.#child.stdout.resume();
    this.#child.stderr.resume();
  }

  kill(): void {
    const { pid } = this.#child;
    if (pid === undefined || this.#hasEnded) return;
    // Nobody reads the output any more, but the program's end is reported only when all of it has been read.
    this.resume();
    signalTree(pid, "SIGTERM");
  }
}
