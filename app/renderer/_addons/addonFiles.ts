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
      const addon = pageContext.appState.addons.find(({ addonDir }) => path.startsWith(addonDir));
      if (addon) target.setAttribute(attribute, getAddonFileAddress(addon, path.slice(addon.addonDir.length)));
    },
    // These events don't bubble.
    true,
  );
}
