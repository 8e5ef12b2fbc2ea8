import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { createDesktopShell } from "../createDesktopShell.ts";

/** An application that only runs the functions that its test sends. */
const [userDataPath = "", pagesPath = "", environment = ""] = process.argv.slice(2);
const shell = createDesktopShell({
  appPath: import.meta.dirname,
  userDataPath,
  productName: "Orvel Test",
  iconPath: "icon.ico",
  pagesPath,
  production: environment === "production",
});
const kept = {};

if (!process.send) {
  // There is no test to talk to, so `relaunch()` has started this process.
  writeFileSync(join(userDataPath, "relaunched"), String(shell.app.requestSingleInstanceLock()));
  process.exit();
}

process.on("message", ({ id, code, argument }: { id: number; code: string; argument: unknown }) => {
  // eslint-disable-next-line no-eval -- the test's own function, which can't cross over as anything but text
  const run = (0, eval)(`(${code})`) as (...args: unknown[]) => unknown;
  const answer = async () => ({ id, value: await run(shell, kept, argument) });
  answer().then(
    (message) => process.send?.(message),
    (error: Error) => process.send?.({ id, error: error.message }),
  );
});
process.on("disconnect", () => process.exit());
process.send?.({ id: 0 });
