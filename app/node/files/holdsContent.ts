import { existsSync, readFileSync } from "node:fs";

/** Whether a file exists and has exactly this content, so that it needn't be written again. */
export function holdsContent(path: string, content: string | Buffer): boolean {
  return existsSync(path) && readFileSync(path).equals(Buffer.from(content));
}
