import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Orvel } from "./startOrvel.ts";

/** Answers the questions about reporting in advance. Applies to windows that open afterwards. */
export async function answerConsent({ userDataPath }: Orvel): Promise<void> {
  for (const record of ["error-reporting", "data-collection"]) {
    await writeFile(join(userDataPath, `${record}.json`), '{"enabled":false}');
  }
}
