import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { ServerError } from "./ServerError.ts";

test("people read what a database has logged at its last start, with the reason first", () => {
  const logsPath = mkdtempSync(join(tmpdir(), "orvel-logs-"));
  onTestFinished(() => rmSync(logsPath, { recursive: true }));
  const full = `mysqld: Error writing file './ddl_recovery.log' (Errcode: 28 "No space left on device")`;
  const log = `0 [Note] Starting MariaDB 10.11.19 as process 7
0 [ERROR] InnoDB: The data is damaged.
0 [ERROR] Aborting
0 [Note] Starting MariaDB 10.11.19 as process 8
0 [ERROR] ${full}
0 [ERROR] Aborting
0 [ERROR] mysqld: Error on close of '(null)'
0 [Note] Starting Mar`;
  writeFileSync(join(logsPath, "error.log"), log);
  const { messageWithoutLog } = new ServerError({ label: "MariaDB", logsPath }, "does not run");
  expect(messageWithoutLog).toBe(`MariaDB does not run.\n\n${full}\nmysqld: Error on close of '(null)'`);
});
