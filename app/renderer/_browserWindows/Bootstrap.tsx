import type { ReactNode } from "react";
import { Router } from "react-router-dom";
import { orvelHistory } from "../_helpers/orvelHistory.ts";
import { $root } from "../_stores/RootStore.ts";
import { RootStoresContext } from "../_stores/useRootStores.ts";

/** Gives all that stands in the main window its stores and its routes. */
export function Bootstrap({ children }: { children: ReactNode }) {
  return (
    <RootStoresContext value={{ $root }}>
      <Router history={orvelHistory}>{children}</Router>
    </RootStoresContext>
  );
}
