import type { AddonCommands } from "../../shared/ipc/addonMessages.ts";

/** Sends a request to the service that installs add-ons. It shows its own failures to the user. */
export function askAddonInstaller<Channel extends keyof AddonCommands>(
  channel: Channel,
  ...args: Parameters<AddonCommands[Channel]>
): Promise<ReturnType<AddonCommands[Channel]>> {
  return window.desktopShell.invoke(channel, ...args) as Promise<ReturnType<AddonCommands[Channel]>>;
}
