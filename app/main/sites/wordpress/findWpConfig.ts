import { existsSync } from "node:fs";
import { join } from "node:path";
import type { Site } from "../../../shared/models/Site.ts";

/** WordPress also takes a configuration that lies beside its folder. A site without one has no WordPress. */
export function findWpConfig({ paths }: Site): string | undefined {
  return [paths.webRoot, paths.app].map((folder) => join(folder, "wp-config.php")).find((path) => existsSync(path));
}
