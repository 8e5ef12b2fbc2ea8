import { existsSync, mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { processContext } from "../../../../shared/processContext.ts";
import { beginOperation, removeLeftOperations } from "./beginOperation.ts";

let userDataPath: string;

beforeEach(() => {
  userDataPath = mkdtempSync(join(tmpdir(), "orvel-operations-"));
  processContext.shellPaths = { appPath: "/app", resourcesPath: "/resources", userDataPath };
});
afterEach(() => rmSync(userDataPath, { recursive: true }));

test("what an earlier run has left goes, but not what begins meanwhile", async () => {
  const operations = join(userDataPath, "backups", "operations");
  const left = join(operations, "operation-left");
  mkdirSync(left, { recursive: true });
  for (let count = 0; count < 500; count++) writeFileSync(join(left, `${count}`), "");

  const removal = removeLeftOperations();
  await using operation = await beginOperation();
  const config = join(operation.folder, "rclone.conf");
  writeFileSync(config, "");
  await removal;
  expect([readdirSync(operations).length, existsSync(config)]).toEqual([1, true]);
});
