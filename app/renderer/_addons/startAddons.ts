import { watchAddonCode } from "../../shared/hooks/addonCode.ts";
import { loadRendererApi } from "../_helpers/moduleResolution.ts";
import { pageContext } from "../_helpers/pageContext.ts";
import { RendererAddonLoader } from "./RendererAddonLoader.ts";
import type { AddonScript } from "./runModule.ts";

declare global {
  /** The window entries of add-ons, which the page loads as scripts before its own. Null if the file is missing. */
  var orvelAddons: Record<string, AddonScript | null> | undefined;
}

const hasAddons = pageContext.appState.addons.some(({ renderer }) => renderer);
// Add-ons get all stores. They load while the rest of the window's code begins to run.
const stores = hasAddons ? import("../_stores/RootStore.ts") : undefined;

/** Starts the add-ons of the main window. Wait for this before the first drawing, because they take part in it. */
export async function startAddons(): Promise<void> {
  if (!stores) return;
  const { desktopShell } = window;
  if (globalThis.orvelAddons) {
    watchAddonCode((name) => desktopShell.send("addonWatch:running", name));
    // If an add-on blocks the page, only messages that were sent over an open connection still arrive.
    const connected = desktopShell.invoke("addonWatch:connect").catch(reportError);
    if (Object.values(globalThis.orvelAddons).some(usesClient)) await loadRendererApi();
    await connected;
  }
  new RendererAddonLoader((await stores).$root);
}

/** Whether an add-on needs the GraphQL client, which others don't have to wait for. */
function usesClient(script: AddonScript | null): boolean {
  // A copy of the client's library that an add-on brings along finds our client under the second name.
  const names = /@gettarnwell\/orvel\/renderer|__APOLLO_CONTEXT__/;
  return Object.values(script?.modules ?? {}).some((module) => names.test(module.run.toString()));
}
