import { existsSync, readdirSync, readFileSync } from "node:fs";
import { rename, rm } from "node:fs/promises";
import { join } from "node:path";
import { copyDirectory } from "../../../node/files/copyDirectory.ts";
import { holdsContent } from "../../../node/files/holdsContent.ts";
import type { VuzererorService } from "../servicePackages/VuzererorService.ts";

/**
 * Gives services the templates of their packages in place of others that a site has brought along. Those stay beside them.
 * Returns the services for which there was something to replace.
 */
export async function replaceForeignTemplates(services: VuzererorService[]): Promise<VuzererorService[]> {
  const replaced = services.filter(
    ({ configTemplatePath, siteConfigTemplatePath }) =>
      configTemplatePath && existsSync(siteConfigTemplatePath) && !isSame(configTemplatePath, siteConfigTemplatePath),
  );
  for (const { configTemplatePath, siteConfigTemplatePath } of replaced) {
    const keptPlace = `${siteConfigTemplatePath}-imported`;
    await rm(keptPlace, { recursive: true, force: true });
    await rename(siteConfigTemplatePath, keptPlace);
    await copyDirectory(configTemplatePath!, siteConfigTemplatePath);
  }
  return replaced;
}

function isSame(packageFolder: string, siteFolder: string): boolean {
  const files = readdirSync(packageFolder, { recursive: true, withFileTypes: true }).filter((entry) => entry.isFile());
  return files.every(({ name, parentPath }) => {
    const path = join(parentPath, name);
    return holdsContent(path.replace(packageFolder, siteFolder), readFileSync(path));
  });
}
