import { readFileSync } from "node:fs";
import { readdir } from "node:fs/promises";
import { dirname, join } from "node:path";
import { orvelSemVerCheck } from "../../../shared/helpers/orvelSemVerCheck.ts";
import type { AddonRecord } from "../../../shared/types/AddonRecord.ts";
import { getRequiredVersion } from "./getRequiredVersion.ts";
import { readAddon } from "./readAddon.ts";

/** Returns the add-on in an unpacked archive. Throws with a text for the user if Orvel can't use it. */
export async function readPackage(folder: string): Promise<AddonRecord> {
  const manifestPath = await findManifest([folder]);
  if (!manifestPath) throw new Error("Unable to find package.json in Add-on.");
  const manifest = Object(JSON.parse(readFileSync(manifestPath, "utf8"))) as Partial<AddonRecord>;
  if (!manifest.renderer && !manifest.main) {
    throw new Error("Add-on package.json is missing renderer and main declaration.");
  }
  const range = getRequiredVersion(manifest);
  if (range !== undefined && !orvelSemVerCheck(range)) {
    throw new Error(`${manifest.productName || manifest.name} requires Orvel ${range}.`);
  }
  const missing = ["name", "productName", "version"].find((member) => !manifest[member]);
  if (missing) throw new Error(`Add-on package.json is missing ${missing}.`);
  return readAddon(dirname(manifestPath));
}

/** The add-on's own manifest is the one closest to the top. Its dependencies have manifests too. */
async function findManifest(folders: string[]): Promise<string | undefined> {
  const subfolders: string[] = [];
  for (const folder of folders) {
    for (const entry of await readdir(folder, { withFileTypes: true })) {
      if (entry.isFile() && entry.name === "package.json") return join(folder, entry.name);
      if (entry.isDirectory() && entry.name !== "node_modules") subfolders.push(join(folder, entry.name));
    }
  }
  return subfolders.length > 0 ? await findManifest(subfolders) : undefined;
}
