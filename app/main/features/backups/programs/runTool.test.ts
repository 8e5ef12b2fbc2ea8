import { expect, test } from "vitest";
import { runTool } from "./runTool.ts";

test("a program that can only go on failing ends, and people read why", async () => {
  const script = 'echo "Load(<data/a1>) failed: <data/a1> does not exist" >&2; exec sleep 600';
  const options = { env: process.env, lastError: /failed: .* does not exist/ };
  await expect(runTool("/bin/sh", ["-c", script], options)).rejects.toThrow(
    "The storage has lost a part of this backup.",
  );
});
