import type { MenuItem } from "../../shell/shell.ts";

/** Fits `desktopShell.popupMenu`, which ignores the colour. */
export interface SiteMenuItem extends Pick<MenuItem, "label" | "click" | "enabled" | "type" | "checked"> {
  submenu?: SiteMenuItem[];
  color?: "red";
}
