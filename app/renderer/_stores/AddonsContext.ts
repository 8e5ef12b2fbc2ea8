import { createContext } from "react";
import type { AppState } from "../../shared/types/AppState.ts";

interface Addons extends Pick<
  AppState,
  "addons" | "enabledAddons" | "loadedAddons" | "addonStatuses" | "updatedAddons"
> {
  /** All add-ons except the hidden ones. */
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
