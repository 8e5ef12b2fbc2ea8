import { existsSync, writeFileSync } from "node:fs";
import { delimiter, join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { createTemporaryFolder } from "../testing/temporaryFolder.ts";
import { openTray } from "./tray.ts";

test.skipIf(process.platform === "win32")("the icon's program reports clicks, and ends with the icon", async () => {
  const folder = createTemporaryFolder();
  const icon = join(folder, "icon.ico");
  const script = `#!/bin/sh\n[ "$ORVEL_TRAY_LABELS" = "Open|-|Quit" ] && echo 2\ncat >/dev/null\ntouch '${folder}/ended'\n`;
  writeFileSync(join(folder, "powershell"), script, { mode: 0o755 });
  vi.stubEnv("PATH", folder + delimiter + process.env.PATH);
  onTestFinished(() => void vi.unstubAllEnvs());
  const quit = vi.fn<() => void>();
  const options = {
    icon,
    tooltip: "Orvel",
    menu: [{ label: "Open" }, { type: "separator" as const }, { label: "Quit", click: quit }],
  };
  expect(openTray(options)).toBeNull();
  writeFileSync(icon, "");
  const tray = openTray(options);
  await expect.poll(() => quit).toHaveBeenCalledTimes(1);
  tray!.destroy();
  await expect.poll(() => existsSync(join(folder, "ended"))).toBe(true);
});
