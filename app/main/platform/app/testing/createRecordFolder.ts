import { mkdtempSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { processContext } from "../../../../shared/processContext.ts";
import type { ShellSecrets } from "../../../../shell/shell.ts";
import { UserData } from "../UserData.ts";

/** Takes the place of the system's secret store, and only turns texts around. */
export const fakeSecrets: ShellSecrets = {
  isAvailable: () => true,
  encrypt: (text) => Buffer.from(text).reverse(),
  decrypt: (data) => Buffer.from(data).reverse().toString(),
};

/** Lets `UserData` keep its records, also encrypted ones, in a new folder. */
export function createRecordFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), "orvel-records-"));
  processContext.shellPaths = { appPath: folder, resourcesPath: folder, userDataPath: folder };
  UserData.secrets = fakeSecrets;
  return folder;
}
