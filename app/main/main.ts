import { flushCompileCache } from "node:module";
import { join } from "node:path";
import { inspect } from "node:util";
import { createDesktopShell } from "../shell/createDesktopShell.ts";
import { loadEndpoints } from "./_helpers/loadEndpoints.ts";
import { forgetNpm } from "./main/forgetNpm.ts";
import { manifest, normaliseNodeEnvironment, shellPaths } from "./main/places.ts";

async function launch(): Promise<void> {
  normaliseNodeEnvironment();
  forgetNpm();
  const desktopShell = createDesktopShell({
    ...shellPaths,
    productName: manifest.productName,
    pagesPath: join(shellPaths.appPath, "..", "build", "windows"),
    production: process.env.NODE_ENV === "production",
  });

  // Before anything else loads: a second start only brings the first one to the front, so it has to be quick.
  if (!desktopShell.app.requestSingleInstanceLock()) {
    desktopShell.app.exit(0);
    return;
  }
  try {
    loadEndpoints();
    const { startApplication } = await import("./main/startApplication.ts");
    await startApplication(desktopShell);
  } catch (error) {
    process.stderr.write(`${inspect(error)}\n`);
    await desktopShell.dialogs.showMessageBox(null, {
      type: "error",
      title: `${manifest.productName} could not start`,
      message: error instanceof Error ? error.message : String(error),
      buttons: ["Quit"],
    });
    desktopShell.app.exit(1);
  }
}

await launch();
// The next start, workers and the command line load the compiled code. By itself it is written only at a peaceful end.
setTimeout(flushCompileCache, 3000).unref();
