import { release } from "node:os";
import { findResource } from "../../../node/findResource.ts";

/** Returns the folder for the `ssh` and `rsync` that ship. On Linux it doesn't exist, because the system has them. */
export function findClientFolder(): string {
  // System version 20 is macOS 11. On older versions, the programs need their own libraries.
  const isOldMacOs = process.platform === "darwin" && Number.parseInt(release(), 10) < 20;
  return findResource("bin", "rsync", isOldMacOs ? "darwin10.15" : process.platform);
}
