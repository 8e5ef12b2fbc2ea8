import { getAddonKey } from "../../shared/constants/addons.ts";
import type { AddonRecord } from "../../shared/types/AddonRecord.ts";
import { pageContext } from "../_helpers/pageContext.ts";

/** Returns the address of a file of an add-on, such as its icon. `path` is relative to the add-on's folder. */
export function getAddonFileAddress(addon: Pick<AddonRecord, "name" | "version">, path: string): string {
  const names = `${getAddonKey(addon)}/${path}`.split(/[/\\]/).filter((name) => name !== "" && name !== ".");
  return ["addons", ...names.map(encodeURIComponent)].join("/");
}

/**
 * Add-ons refer to their pictures and style sheets by path, but pages can't load files by path. When that fails, this
 * loads the file from its address instead.
 */
export function loadAddonFilesByAddress(): void {
  window.addEventListener(
    "error",
    ({ target }) => {
      if (!(target instanceof HTMLImageElement || target instanceof HTMLLinkElement)) return;
      const attribute = target instanceof HTMLLinkElement ? "href" : "src";
      const path = decodeURI(target.getAttribute(attribute) ?? "").replace(/^file:\/\//, "");
      const address = findFileAddress(path);
      if (address) target.setAttribute(attribute, address);
    },
    // These events don't bubble.
    true,
  );
}

function findFileAddress(path: string): string | undefined {
  for (const addon of pageContext.appState.addons) {
    // Authors link their working folder. Modules in it know its real path, and the rest of the application the link.
    for (const folder of [addon.addonDir, globalThis.orvelAddons?.[getAddonKey(addon)]?.folder]) {
      const isInside = folder !== undefined && path.startsWith(folder) && /^[/\\]/.test(path.slice(folder.length));
      if (isInside) return getAddonFileAddress(addon, path.slice(folder.length));
    }
  }
  return undefined;
}
