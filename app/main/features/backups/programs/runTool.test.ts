import { existsSync, mkdtempSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { runTool } from "./runTool.ts";

test("a program that can only go on failing ends what it has begun, and people read why", async () => {
  const mark = join(mkdtempSync(join(tmpdir(), "orvel-")), "helper-lost");
  const script = `
    (trap 'touch "$0"' TERM; while :; do sleep 0.1; done) &
    trap 'sleep 0.5; kill -9 $!; exit' TERM
    echo "Load(<data/a1>) failed: <data/a1> does not exist" >&2
    wait`;
  const options = { env: process.env, lastError: /failed: .* does not exist/ };
  await expect(runTool("/bin/sh", ["-c", script, mark], options)).rejects.toThrow(
    "The storage has lost a part of this backup.",
  );
  expect(existsSync(mark)).toBe(false);
});
