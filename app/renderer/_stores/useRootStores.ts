import { createContext, use } from "react";
import { $root } from "./RootStore.ts";

/** Provided by `Bootstrap` to all components in the main window. */
export const RootStoresContext = createContext({ $root });

export function useRootStores(): { $root: typeof $root } {
  return use(RootStoresContext);
}
