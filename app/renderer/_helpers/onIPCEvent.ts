import type { EventArguments } from "../../shared/ipc/messages.ts";

/** Listens to an event, whether the main process or this window sends it. Gives what ends the listening. */
export function onIPCEvent<Name extends string>(
  channel: Name,
  listener: (...args: EventArguments<Name>) => void,
): () => void {
  return window.desktopShell.on(channel, (_event, ...args: never[]) => listener(...(args as EventArguments<Name>)));
}
