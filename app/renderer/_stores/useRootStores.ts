import { createContext, use } from "react";
import type { RootStore } from "./RootStore.ts";

/** Provided by `Bootstrap` to all components in the main window. */
export const RootStoresContext = createContext<{ $root: RootStore } | null>(null);

export function useRootStores(): { $root: RootStore } {
  const stores = use(RootStoresContext);
  if (!stores) throw new Error("Only components inside `Bootstrap` can use the stores.");
  return stores;
}
