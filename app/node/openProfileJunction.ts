import { existsSync, lstatSync, realpathSync, symlinkSync } from "node:fs";
import { isAscii, type ProfileJunction } from "../shared/helpers/getSafePath.ts";
import { unslashit } from "../shared/helpers/trailingSlashes.ts";

const windowsProfile = process.platform === "win32" ? process.env.USERPROFILE : undefined;

/**
 * If the path of the user's profile is not ASCII, creates a junction to it that is. This needs no administrator rights.
 * Without a junction, for example because its folder belongs to another user, paths stay as they are.
 */
export function openProfileJunction(profile = windowsProfile, folder = "C:\\orvelwp"): ProfileJunction | undefined {
  const from = unslashit(profile ?? "");
  if (isAscii(from)) return undefined;
  const realPath = (path: string) => realpathSync.native(path).toLowerCase();
  try {
    if (!existsSync(folder)) symlinkSync(from, folder, "junction");
    const leadsToProfile = lstatSync(folder).isSymbolicLink() && realPath(folder) === realPath(from);
    return leadsToProfile ? { from, to: folder } : undefined;
  } catch {
    return undefined;
  }
}
