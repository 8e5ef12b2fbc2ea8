import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { parse } from "semver";
import { orvelSemVerCheck } from "../../../shared/helpers/orvelSemVerCheck.ts";
import { processContext } from "../../../shared/processContext.ts";
import type { AddonRecord } from "../../../shared/types/AddonRecord.ts";
import { getRequiredVersion } from "./getRequiredVersion.ts";
import { parseAuthor } from "./parseAuthor.ts";

/** Throws with the reason if the folder contains no add-on, or one that this version of the application can't use. */
export function readAddon(addonDir: string): AddonRecord {
  const manifestPath = join(addonDir, "package.json");
  if (!existsSync(manifestPath)) throw new Error(`Add-on does not have package.json: ${manifestPath}`);
  const manifest = Object(JSON.parse(readFileSync(manifestPath, "utf8"))) as AddonRecord;

  const demand = (condition: unknown, members: string) => {
    if (!condition) throw new Error(`Add-on does not have ${members} specified in package.json: ${manifestPath}`);
  };
  demand(manifest.main || manifest.renderer, '"main" or "renderer"');
  for (const member of ["name", "productName", "version"]) {
    demand(manifest[member] && typeof manifest[member] === "string", `"${member}"`);
  }
  // Throws if the version is invalid.
  parse(manifest.version, {}, true);

  const range = getRequiredVersion(manifest);
  if (range !== undefined && !orvelSemVerCheck(range)) {
    throw new Error(
      `Orvel version (${processContext.orvelVersion}) does not satisfy Add-on 'orvel-by-tarnwell' engine requirement of ${range}.`,
    );
  }
  const { author, main, renderer } = manifest;
  return {
    ...manifest,
    addonDir,
    ...(typeof author === "string" && { author: parseAuthor(author) }),
    ...(main && { main: join(addonDir, main) }),
    ...(renderer && { renderer: join(addonDir, renderer) }),
  };
}
