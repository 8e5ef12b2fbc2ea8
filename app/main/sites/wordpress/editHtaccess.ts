import { existsSync } from "node:fs";
import { join } from "node:path";
import type { Site } from "../../../shared/models/Site.ts";
import { editWpConfig } from "./editWpConfig.ts";

/** Changes the rules that Apache has for a site. Many sites have none. */
export async function editHtaccess({ paths }: Site, edit: (rules: string) => string): Promise<void> {
  const path = join(paths.webRoot, ".htaccess");
  if (existsSync(path)) await editWpConfig(path, edit);
}
