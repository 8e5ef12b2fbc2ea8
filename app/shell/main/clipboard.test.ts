import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { createTemporaryFolder } from "../testing/temporaryFolder.ts";
import { ShellLog } from "./ShellLog.ts";
import { copyText } from "./clipboard.ts";
import type { Windows } from "./Windows.ts";

const noWindow = { focused: () => null } as Windows;

test.runIf(process.platform === "linux")(
  "a text is copied by a program that stays, or the failure is told",
  async () => {
    const folder = createTemporaryFolder();
    const holder = join(folder, "holder");
    vi.stubEnv("PATH", folder);
    onTestFinished(() => void vi.unstubAllEnvs());
    await expect(copyText("bread", noWindow, new ShellLog({}))).rejects.toThrow("Nothing here can copy a text.");

    const script = `#!/bin/sh\n/bin/cat > "${folder}/copied"\n/bin/sleep 60 &\necho $! > "${holder}"\n`;
    writeFileSync(join(folder, "xclip"), script, { mode: 0o755 });
    await copyText("bread", noWindow, new ShellLog({}));
    process.kill(Number(readFileSync(holder, "utf8")));
    expect(readFileSync(join(folder, "copied"), "utf8")).toBe("bread");
  },
);
