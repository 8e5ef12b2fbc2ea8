import { spawn } from "node:child_process";
import { once } from "node:events";
import { mkdtempSync, readdirSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import { expect, test } from "vitest";
import { processContext } from "../../../shared/processContext.ts";
import { setAsideDamagedRecords } from "./repairRecords.ts";
import { UserData } from "./UserData.ts";

// The record is so large that killing the process can interrupt a write.
const writeUntilKilled = `
  const { processContext } = await import(${JSON.stringify(import.meta.resolve("../../../shared/processContext.ts"))});
  const { UserData } = await import(${JSON.stringify(import.meta.resolve("./UserData.ts"))});
  processContext.shellPaths = { userDataPath: process.argv[1] };
  const record = UserData.get("settings", { updates: 0, padding: "x".repeat(100_000) });
  process.stdout.write("writing");
  while (performance.now() < 10_000) {
    record.updates++;
    UserData.set("settings", record);
  }
`;

test("a record is whole after every kill of its writer", async () => {
  const folder = mkdtempSync(join(tmpdir(), "orvel-killed-"));
  processContext.shellPaths = { appPath: "/app", resourcesPath: "/extraResources", userDataPath: folder };
  let updates = 0;
  for (let kills = 0; kills < 10 || updates < 100; kills++) {
    const writer = spawn(process.execPath, ["--input-type=module", "--eval", writeUntilKilled, folder]);
    await once(writer.stdout, "data");
    await delay(Math.random() * 300);
    writer.kill("SIGKILL");
    await once(writer, "exit");

    const record = UserData.get("settings", { updates: 0 });
    expect(record.updates).toBeGreaterThanOrEqual(updates);
    updates = record.updates;
  }
  expect(setAsideDamagedRecords()).toEqual([]);
  expect(readdirSync(folder)).toEqual(["settings.json"]);
  rmSync(folder, { recursive: true });
});
