import type { EventArguments } from "../../shared/ipc/messages.ts";

/** Listens to an event from the main process or from this window. Returns a function that removes the listener. */
export function onIPCEvent<Name extends string>(
  channel: Name,
  listener: (...args: EventArguments<Name>) => void,
): () => void {
  return window.desktopShell.on(channel, (_event, ...args: never[]) => listener(...(args as EventArguments<Name>)));
}
