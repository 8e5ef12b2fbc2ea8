import { createContext } from "react";
import type { AppState } from "../../shared/types/AppState.ts";

interface Addons extends Pick<
  AppState,
  "addons" | "enabledAddons" | "loadedAddons" | "addonStatuses" | "updatedAddons"
> {
  /** Those that users should know of. */
  visibleAddons: AppState["addons"];
}

export const AddonsContext = createContext<Addons>({
  addons: [],
  visibleAddons: [],
  enabledAddons: {},
  loadedAddons: [],
  addonStatuses: {},
  updatedAddons: [],
});
