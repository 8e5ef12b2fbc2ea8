import { $root, type RootStore } from "./RootStore.ts";

/** For the components of all screens but the first one, which does with `firstStores`. */
export function useRootStores(): { $root: RootStore } {
  return { $root };
}
