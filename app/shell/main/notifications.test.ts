import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { createTemporaryFolder } from "../testing/temporaryFolder.ts";
import { createNotificationClass, Notifier } from "./notifications.ts";
import { ShellLog } from "./ShellLog.ts";
import type { Windows } from "./Windows.ts";

test.runIf(process.platform === "linux")("a click also reaches whoever listens only after showing", async () => {
  const folder = createTemporaryFolder();
  vi.stubEnv("PATH", folder);
  // Like the real one, it tells of a click only if it was given an action.
  writeFileSync(join(folder, "notify-send"), `#!/bin/sh\ncase "$*" in *--action=default=*) echo default;; esac\n`, {
    mode: 0o755,
  });
  const look = { productName: "Test", iconPath: "icon.ico" };
  const Notification = createNotificationClass(new Notifier({} as Windows, new ShellLog({}), look));
  const notification = new Notification({ title: "Shop", body: "Click to view site." });
  notification.show();
  const hear = vi.fn();
  notification.on("click", hear);
  await vi.waitFor(() => expect(hear).toHaveBeenCalled());
});
