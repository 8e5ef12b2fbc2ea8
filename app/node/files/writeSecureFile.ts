import { replaceFile } from "./replaceFile.ts";

/** Only its owner may read the file, from the moment of its creation. On Windows the folder's rights apply. */
export function writeSecureFile(filePath: string, content: string): void {
  replaceFile(filePath, content, { mode: 0o600 });
}
