import { PathRules } from "./PathRules.ts";

/** What a push or pull of chosen files never deletes. */
export const manifestProtectedPatterns = new PathRules([
  { path: ".well-known", type: "relative" },
  { path: "wp-content/db-error.php", type: "relative" },
  { path: "wp-content/uploads", type: "relative" },
  { path: "wp-content/upgrade", type: "relative" },
  { path: "wp-content/uploads/**", type: "glob" },
]);
