import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Orvel } from "./startOrvel.ts";

/** As if the user had answered before. For windows that open after this. */
export async function answerConsent({ userDataPath }: Orvel): Promise<void> {
  for (const record of ["error-reporting", "data-collection"]) {
    await writeFile(join(userDataPath, `${record}.json`), '{"enabled":false}');
  }
}
