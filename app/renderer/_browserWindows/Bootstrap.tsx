import type { ReactNode } from "react";
import { Router } from "react-router-dom";
import { orvelHistory } from "../_helpers/orvelHistory.ts";

/** Provides the router to everything in the main window. */
export function Bootstrap({ children }: { children: ReactNode }) {
  return <Router history={orvelHistory}>{children}</Router>;
}
