import type { EventArguments } from "./messages.ts";

/** Gets the arguments as the JSON text of their list. It is made only once, since all sites make a long one. */
type Deliver = (channel: string, args: string) => void;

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
  let json: string;
  try {
    json = JSON.stringify(args);
  } catch (error) {
    throw new Error("Could serialize args provided to sendIPCEvent.", { cause: error });
  }
  ends?.toWindow(channel, json);
  ends?.toMainProcess(channel, json);
}
