import { existsSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { createTemporaryFolder } from "../testing/temporaryFolder.ts";
import { registerScheme } from "./registerScheme.ts";

test.runIf(process.platform === "linux")(
  "the desktop starts this program for links, and is told only of changes",
  async () => {
    const folder = createTemporaryFolder();
    vi.stubEnv("XDG_DATA_HOME", folder);
    vi.stubEnv("PATH", folder);
    vi.spyOn(process, "execPath", "get").mockReturnValue("/opt/Übung/node");
    vi.spyOn(process, "argv", "get").mockReturnValue(["node", '/opt/a "b" $c/100%.ts', "--ignored"]);
    const told = join(folder, "told");
    writeFileSync(join(folder, "xdg-mime"), `#!/bin/sh\necho "$@" > ${told}\n`, { mode: 0o755 });

    await registerScheme("test-link", "Test", "icon.ico");
    expect(readFileSync(told, "utf8")).toBe(
      "default chrome-127.0.0.1__open-Default.desktop x-scheme-handler/test-link\n",
    );
    const entry = readFileSync(join(folder, "applications/chrome-127.0.0.1__open-Default.desktop"), "utf8");
    expect(entry).toContain("MimeType=x-scheme-handler/test-link;\n");
    expect(entry).toContain("Exec=/opt/Übung/node ");
    expect(entry).toContain(String.raw`"/opt/a \\"b\\" \\$c/100%%.ts" %u`);

    rmSync(told);
    await registerScheme("test-link", "Test", "icon.ico");
    expect(existsSync(told)).toBe(false);
  },
);
