import type { ReadStream } from "node:tty";
import type { IPty } from "@lydell/node-pty";
import type { SessionEnd, TerminalSession } from "./commandSessions.ts";

/** A program under a pseudo-terminal. */
export class PtySession implements TerminalSession {
  readonly #terminal: IPty;
  #hasEnded = false;

  /** The terminal must be created with `encoding: null`, so that it works with bytes. */
  constructor(terminal: IPty) {
    this.#terminal = terminal;
    terminal.onExit(() => {
      this.#hasEnded = true;
    });
    if (process.platform !== "win32") keepUnreadOutput(terminal);
  }

  onData(callback: (data: Buffer) => void): void {
    this.#terminal.onData(callback as unknown as (data: string) => void);
  }

  onExit(callback: (end: SessionEnd) => void): void {
    // After a signal, `exitCode` is 0.
    this.#terminal.onExit(({ exitCode, signal }) => callback(signal ? { exitCode: 1, signal } : { exitCode }));
  }

  write(data: Buffer): Promise<void> {
    if (!this.#hasEnded) this.#terminal.write(data as unknown as string);
    return Promise.resolve();
  }

  /** A terminal's input has no end. Ctrl-D arrives like any other key. */
  endInput(): void {}

  pause(): void {
    this.#terminal.pause();
  }

  resume(): void {
    this.#terminal.resume();
  }

  kill(): void {
    if (this.#hasEnded) return;
    // Nobody reads the output any more, but the program's end is reported only when all of it has been read.
    this.#terminal.resume();
    this.#terminal.kill();
  }
}

/**
 * The library closes a terminal 200 ms after its program has ended, and drops what was not read by then. This waits for
 * slow readers.
 */
function keepUnreadOutput(terminal: IPty): void {
  const { _socket: socket } = terminal as IPty & { _socket: ReadStream };
  const destroy = socket.destroy.bind(socket);
  socket.destroy = (error?: Error) => {
    if (!socket.isPaused()) return destroy(error);
    socket.once("resume", () => setTimeout(() => socket.destroy(error), 200));
    return socket;
  };
}
