import { watchAddonCode } from "../../shared/hooks/addonCode.ts";
import { RendererAddonLoader } from "./RendererAddonLoader.ts";

/** Starts the add-ons of the main window. Wait for this before the first drawing, because they take part in it. */
export async function startAddons(): Promise<void> {
  const { desktopShell } = window;
  if (globalThis.orvelAddons) {
    watchAddonCode((name) => desktopShell.send("addonWatch:running", name));
    // If an add-on blocks the page, only messages that were sent over an open connection still arrive.
    await desktopShell.invoke("addonWatch:connect").catch(reportError);
  }
  new RendererAddonLoader();
}
