import { spawn } from "node:child_process";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { findFreePorts } from "../../../../test/support/findFreePorts.ts";
import { isTakenByOthers } from "../../../node/isOwnClient.ts";
import { AdminerProcess } from "./AdminerProcess.ts";

// Only root can become another user.
test.runIf(process.getuid?.() === 0)("the database tool does not open where another person answers", async () => {
  const [port] = await findFreePorts(1);
  const args = ["-S", `127.0.0.1:${port}`, "-t", "/"];
  const other = spawn("setpriv", ["--reuid=54321", "--clear-groups", "php", ...args], { cwd: "/", stdio: "ignore" });
  await expect.poll(() => isTakenByOthers(port!)).toBe(true);
  const server = new AdminerProcess(
    { binPath: "php", args, autoRestartMaxTries: 1 },
    port!,
    join(tmpdir(), "orvel-adminer-test"),
  );
  await expect(server.whenAnswering()).rejects.toThrow("does not start");
  other.kill();
  await server.stop();
});
