import { flushCompileCache } from "node:module";
import { join } from "node:path";
import { inspect } from "node:util";
import { Instance } from "../shell/main/Instance.ts";
import { loadEndpoints } from "../node/loadEndpoints.ts";
import { forgetNpm } from "./start/forgetNpm.ts";
import { iconPath, manifest, normaliseNodeEnvironment, shellPaths } from "../node/places.ts";

async function launch(): Promise<void> {
  normaliseNodeEnvironment();
  forgetNpm();
  const shellOptions = {
    ...shellPaths,
    productName: manifest.productName,
    iconPath,
    pagesPath: join(shellPaths.appPath, "..", "build", "windows"),
    production: process.env.NODE_ENV === "production",
  };
  try {
    const instance = new Instance(shellOptions);
    // Check this before loading more: a second launch only shows the running instance, so it must be quick.
    if (!takeSettings(instance)) process.exit(0);
    // From here on, the browser is starting too.
    const { createDesktopShell } = await import("../shell/createDesktopShell.ts");
    const desktopShell = createDesktopShell(shellOptions, instance);
    void desktopShell.app.whenReady();
    loadEndpoints();
    const { startApplication } = await import("./start/startApplication.ts");
    await startApplication(desktopShell);
  } catch (error) {
    process.stderr.write(`${inspect(error)}\n`);
    const { showStartFailure } = await import("./start/showStartFailure.ts");
    await showStartFailure(error, shellOptions).catch((problem: unknown) =>
      process.stderr.write(`${inspect(problem)}\n`),
    );
    process.exit(1);
  }
}

/** Returns false if another instance already uses the settings. */
function takeSettings(instance: Instance): boolean {
  try {
    return instance.begin();
  } catch (cause) {
    throw new Error(`The settings in ${shellPaths.userDataPath} can't be written.`, { cause });
  }
}

await launch();
// Save the compiled code for the next start and for workers. Node itself only saves it on a normal exit.
setTimeout(flushCompileCache, 3000).unref();
