import { spawn } from "node:child_process";
import { isTakenByOthers } from "../../app/node/isOwnClient.ts";

/** Only root can become another user. */
export const canBecomeAnother = process.getuid?.() === 0;

/** Has another person who uses this machine answer at the port. When this returns, nothing else has happened meanwhile. */
export function listenAsAnother(port: number): Disposable {
  const server = ["php", "-S", `127.0.0.1:${port}`, "-t", "/"];
  const other = spawn("setpriv", ["--reuid=54321", "--clear-groups", ...server], { cwd: "/", stdio: "ignore" });
  for (let tries = 0; !isTakenByOthers(port); tries++) {
    if (tries === 1000) throw new Error(`Nobody listens at ${port}.`);
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 10);
  }
  return { [Symbol.dispose]: () => other.kill() };
}
