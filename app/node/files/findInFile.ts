import { readFileSync } from "node:fs";
import { hasCode } from "../../shared/helpers/hasCode.ts";
import { readFile } from "node:fs/promises";

/** Whether a file contains a text. False if the file is missing. For new code: today's doesn't need it. */
export const findInFile = {
  async async(path: string, text: string): Promise<boolean> {
    return await readFile(path, "utf8").then((content) => content.includes(text), isMissing);
  },

  sync(path: string, text: string): boolean {
    try {
      return readFileSync(path, "utf8").includes(text);
    } catch (error) {
      return isMissing(error);
    }
  },
};

function isMissing(error: unknown): false {
  if (!hasCode(error, "ENOENT")) throw error;
  return false;
}
