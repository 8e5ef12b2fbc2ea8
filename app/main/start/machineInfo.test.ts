import { mkdirSync, mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { processContext } from "../../shared/processContext.ts";
import { loadMachineInfo } from "./machineInfo.ts";

test("a machine has its identity even when that can't be stored, and keeps it once it can", () => {
  const folder = mkdtempSync(join(tmpdir(), "orvel-machine-"));
  processContext.shellPaths = { appPath: folder, resourcesPath: folder, userDataPath: folder };
  const obstacle = join(folder, `machine-info.json.${process.pid}.tmp`);
  mkdirSync(obstacle);
  expect(loadMachineInfo().id).toBeTruthy();
  rmSync(obstacle, { recursive: true });
  const { id } = loadMachineInfo();
  expect(loadMachineInfo().id).toBe(id);
  rmSync(folder, { recursive: true });
});
