import { randomBytes } from "node:crypto";

/** Returns an id for a site, group or job. It also works as a folder name, even on systems that ignore case. */
export function createShortId(): string {
  return randomBytes(6).toString("hex");
}
