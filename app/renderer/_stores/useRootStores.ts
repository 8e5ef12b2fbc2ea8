import { $root, type RootStore } from "./RootStore.ts";

/** For the components of all screens but the first one, which makes do with `firstStores`. */
export function useRootStores(): { $root: RootStore } {
  return { $root };
}
