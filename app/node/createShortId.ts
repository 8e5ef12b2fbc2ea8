import { randomBytes } from "node:crypto";

/** For sites, groups and jobs. It is also good as the name of a folder, on systems that ignore case too. */
export function createShortId(): string {
  return randomBytes(6).toString("hex");
}
