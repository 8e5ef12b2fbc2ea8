import { simpleSerialize } from "../helpers/simpleSerialize.ts";
import type { EventArguments } from "./messages.ts";

type Deliver = (channel: string, ...args: unknown[]) => void;

/** Where an event goes: first to one window (the sending one, else the main window), then to the main process. */
interface BroadcastEnds {
  toWindow: Deliver;
  toMainProcess: Deliver;
}

let ends: BroadcastEnds | undefined;

/** Called once by the main process and by each window. Processes without ends, such as workers, deliver nothing. */
export function connectBroadcast(broadcastEnds: BroadcastEnds): void {
  ends = broadcastEnds;
}

/**
 * Tells everyone who listens, without an answer. In the main process its own listeners have run when this returns, and
 * what one of them throws reaches the caller.
 */
export function sendIPCEvent<Name extends string>(channel: Name, ...args: EventArguments<Name>): void {
  let copy: unknown[];
  try {
    copy = simpleSerialize<unknown[]>(args);
  } catch (error) {
    throw new Error("Could serialize args provided to sendIPCEvent.", { cause: error });
  }
  ends?.toWindow(channel, ...copy);
  ends?.toMainProcess(channel, ...copy);
}
