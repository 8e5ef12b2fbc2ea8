import type { WpCliSpawnDescriptor } from "../../sites/wordpress/WpCliService.ts";

export interface TerminalDescriptor extends WpCliSpawnDescriptor {
  cols: number;
  rows: number;
}

export interface SessionEnd {
  exitCode: number;
  signal?: number;
}

/** A running program whose input and output belong to one client. */
export interface ICommandSession {
  onExit(callback: (end: SessionEnd) => void): void;
  /** Done when the program can take more. Input is dropped once the program has stopped reading. */
  write(data: Buffer): Promise<void>;
  endInput(): void;
  pause(): void;
  resume(): void;
  /** Ends the program and everything that it has started. */
  kill(): void;
}

/** Keeps output and error output apart, as scripts want it. */
export interface PipeSession extends ICommandSession {
  onStdout(callback: (data: Buffer) => void): void;
  onStderr(callback: (data: Buffer) => void): void;
}

export interface TerminalSession extends ICommandSession {
  onData(callback: (data: Buffer) => void): void;
}

export interface IProcessService {
  spawn(descriptor: WpCliSpawnDescriptor): PipeSession;
}

export interface IPtyService {
  spawn(descriptor: TerminalDescriptor): Promise<TerminalSession>;
}
