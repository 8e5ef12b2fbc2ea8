import { existsSync, readFileSync } from "node:fs";

/** Whether a file is there and has exactly this content, so that nothing needs to be written. */
export function holdsContent(path: string, content: string | Buffer): boolean {
  return existsSync(path) && readFileSync(path).equals(Buffer.from(content));
}
