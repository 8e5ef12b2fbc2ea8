import { createContext, use } from "react";
import { $root } from "./RootStore.ts";

/** What `Bootstrap` hands to all components below it. */
export const RootStoresContext = createContext({ $root });

export function useRootStores(): { $root: typeof $root } {
  return use(RootStoresContext);
}
