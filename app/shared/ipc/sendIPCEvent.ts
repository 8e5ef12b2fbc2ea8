import type { EventArguments } from "./messages.ts";

/** Receives the arguments as a JSON list, which is created only once, because it can contain all sites. */
type Deliver = (channel: string, args: string) => void;

/** An event goes to one window first (the sending one, or else the main window), then to the main process. */
interface BroadcastEnds {
  toWindow: Deliver;
  toMainProcess: Deliver;
}

let ends: BroadcastEnds | undefined;

/** Called once by the main process and by each window. Other processes, such as workers, don't send events. */
export function connectBroadcast(broadcastEnds: BroadcastEnds): void {
  ends = broadcastEnds;
}

/**
 * Sends an event to all listeners; there is no answer. In the main process, its own listeners have run when this
 * returns, and their errors reach the caller.
 */
export function sendIPCEvent<Name extends string>(channel: Name, ...args: EventArguments<Name>): void {
  let json: string;
  try {
    json = JSON.stringify(args);
  } catch (error) {
    throw new Error("Could serialize args provided to sendIPCEvent.", { cause: error });
  }
  ends?.toWindow(channel, json);
  ends?.toMainProcess(channel, json);
}
