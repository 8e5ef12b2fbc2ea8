import type { ReactNode } from "react";
import { Router } from "react-router-dom";
import { orvelHistory } from "../_helpers/orvelHistory.ts";
import { $root } from "../_stores/RootStore.ts";
import { RootStoresContext } from "../_stores/useRootStores.ts";

/** Provides the stores and the router to everything in the main window. */
export function Bootstrap({ children }: { children: ReactNode }) {
  return (
    <RootStoresContext value={{ $root }}>
      <Router history={orvelHistory}>{children}</Router>
    </RootStoresContext>
  );
}
