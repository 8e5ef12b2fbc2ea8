import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { findFreePorts } from "../../../../test/support/findFreePorts.ts";
import { canBecomeAnother, listenAsAnother } from "../../../../test/support/listenAsAnother.ts";
import { AdminerProcess } from "./AdminerProcess.ts";

test.runIf(canBecomeAnother)("the database tool does not open where another person answers", async () => {
  const [port] = await findFreePorts(1);
  using _other = listenAsAnother(port!);
  const options = { binPath: "php", args: ["-S", `127.0.0.1:${port}`], autoRestartMaxTries: 1 };
  const server = new AdminerProcess(options, port!, join(tmpdir(), "orvel-adminer-test"));
  await expect(server.whenAnswering()).rejects.toThrow("does not start");
  await server.stop();
});
