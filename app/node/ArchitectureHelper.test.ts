import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { ArchitectureHelper } from "./ArchitectureHelper.ts";

describe.skipIf(process.platform === "win32")("the architecture check", () => {
  let folder: string;

  beforeEach(() => {
    folder = mkdtempSync(join(tmpdir(), "orvel-sysctl-"));
    vi.stubEnv("PATH", folder);
  });
  afterEach(() => {
    vi.unstubAllGlobals();
    vi.unstubAllEnvs();
    rmSync(folder, { recursive: true });
  });

  test.each([
    { platform: "darwin", arch: "x64", answer: "1", expected: [true, true, true] },
    { platform: "darwin", arch: "x64", answer: "0", expected: [true, false, false] },
    { platform: "darwin", arch: "x64", answer: undefined, expected: [true, false, false] },
    { platform: "darwin", arch: "arm64", answer: "1", expected: [false, true, false] },
    { platform: "linux", arch: "x64", answer: "1", expected: [false, false, false] },
  ])("on $platform, built for $arch, when the system answers $answer", async ({ platform, arch, answer, expected }) => {
    const script = `#!/bin/sh\n[ "$*" = "-n hw.optional.arm64" ] && echo ${answer}\n`;
    if (answer) writeFileSync(join(folder, "sysctl"), script, { mode: 0o755 });
    vi.stubGlobal("process", Object.create(process, { platform: { value: platform }, arch: { value: arch } }));
    const check = await ArchitectureHelper.handleArchitectureCheck();
    expect([check.isBuiltForIntel, check.isRunningOnAppleSilicon, check.isIntelOnAppleSilicon]).toEqual(expected);
  });
});
