import { mkdtempSync, readdirSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { ExecError } from "../../../node/commands/execPromise.ts";
import type { BackupTools } from "./BackupTools.ts";
import type { Repository } from "./programs/ResticClient.ts";
import { restoreWithRetry } from "./restoreSite.ts";

test("the second attempt of a restore finds its folder as the first did", async () => {
  const targetDir = mkdtempSync(join(tmpdir(), "orvel-restore-"));
  writeFileSync(join(targetDir, "set aside"), "");
  const found: string[][] = [];
  const restoreSnapshot = async () => {
    found.push(readdirSync(targetDir));
    writeFileSync(join(targetDir, "app"), "");
    if (found.length === 1) throw new ExecError(new Error("In plain words"), { stdout: "", stderr: "rclone: ERROR" });
  };
  const tools = { logger: { warn: () => {} }, resticClient: { restoreSnapshot } } as unknown as BackupTools;
  await restoreWithRetry(tools, {} as Repository, { snapshotId: "a", targetDir });
  expect(found).toEqual([["set aside"], ["set aside"]]);
  rmSync(targetDir, { recursive: true });
});
