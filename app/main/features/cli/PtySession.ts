import type { ReadStream } from "node:tty";
import type { IPty } from "@lydell/node-pty";
import type { SessionEnd, TerminalSession } from "./commandSessions.ts";

/** A program under a pseudo-terminal. */
export class PtySession implements TerminalSession {
  readonly #terminal: IPty;
  #hasEnded = false;

  /** The terminal has to have no encoding, so that it gives and takes bytes. */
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
    // After a signal the code would be that of success.
    this.#terminal.onExit(({ exitCode, signal }) => callback(signal ? { exitCode: 1, signal } : { exitCode }));
  }

  write(data: Buffer): Promise<void> {
    if (!this.#hasEnded) this.#terminal.write(data as unknown as string);
    return Promise.resolve();
  }

  /** A terminal has no end of its input: the key for it arrives as any other key. */
  endInput(): void {}

  pause(): void {
    this.#terminal.pause();
  }

  resume(): void {
    this.#terminal.resume();
  }

  kill(): void {
    if (this.#hasEnded) return;
    // Nobody reads any more, and the end is reported only after the last output.
    this.#terminal.resume();
    this.#terminal.kill();
  }
}

/**
 * The library closes a terminal 200 ms after its program has ended, with all that was not read by then. A reader that
 * is slow just then still gets it.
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
