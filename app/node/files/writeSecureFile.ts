import { replaceFile } from "./replaceFile.ts";

/** Creates the file so that only its owner can ever read it. On Windows, the folder's permissions apply. */
export function writeSecureFile(filePath: string, content: string): void {
  replaceFile(filePath, content, { mode: 0o600 });
}
