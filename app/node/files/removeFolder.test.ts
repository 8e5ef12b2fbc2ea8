import { spawnSync } from "node:child_process";
import { join } from "node:path";
import { expect, test } from "vitest";
import { findOrdinaryUser } from "../../../test/support/findOrdinaryUser.ts";

const launcher = findOrdinaryUser();

const script = `
  import { existsSync, mkdtempSync, mkdirSync, chmodSync } from "node:fs";
  import { removeFolder } from "${join(import.meta.dirname, "removeFolder.ts")}";
  const folder = mkdtempSync("/tmp/orvel-remove-");
  mkdirSync(folder + "/uploads/2024", { recursive: true });
  chmodSync(folder + "/uploads", 0o555);
  await removeFolder(folder);
  console.log(existsSync(folder));`;

// Root may write everywhere.
test.skipIf(!launcher)("a folder goes also when nobody may write in parts of it", () => {
  const [program, ...args] = [...launcher!, process.execPath, "--input-type=module", "--eval", script];
  const { stdout, stderr } = spawnSync(program!, args, { encoding: "utf8" });
  expect([stdout, stderr]).toEqual(["false\n", ""]);
});
