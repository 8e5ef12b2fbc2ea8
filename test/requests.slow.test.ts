import { afterAll, beforeAll, expect, test } from "vitest";
import type { ipcAsync } from "../app/renderer/_helpers/ipcAsync.ts";
import { PageOpener } from "../app/shell/testing/openPages.ts";
import { startApplication } from "../app/shell/testing/startApplication.ts";

declare global {
  interface Window {
    ipcAsync: typeof ipcAsync;
  }
}

let opener: PageOpener;
beforeAll(async () => {
  opener = await PageOpener.create();
});
afterAll(() => opener.close());

test("a service answers a window, and its failure reaches the caller with message and stack", async () => {
  const application = await startApplication({
    pagesPath: opener.pagesPath,
    env: { ORVEL_WINDOWS: "address", ORVELWP_LOG_LEVEL: "error" },
  });
  await application.run(
    (desktopShell, _kept, root: string) => {
      const load = process.getBuiltinModule("node:module").createRequire(root);
      load("./start/createServiceContainer.ts").createServiceContainer({ desktopShell, env: {} });
      const { addIpcAsyncListener } = load("./platform/messages/addIpcAsyncListener.ts");
      addIpcAsyncListener("test:double", (number: number) => number * 2);
      addIpcAsyncListener("test:fail", function failOnPurpose() {
        throw new Error("No port is left.");
      });
      desktopShell.windows.open({ page: "app", title: "Test", width: 800, height: 600, backgroundColor: "#fff" });
    },
    new URL("../app/main/main.ts", import.meta.url).href,
  );
  const page = await opener.openNext(application);

  expect(await page.evaluate(() => window.ipcAsync("test:double" as string, 21))).toBe(42);
  const failure = await page.evaluate(() =>
    window.ipcAsync("test:fail" as string).catch((error: object) => ({ ...error })),
  );
  expect(failure).toMatchObject({
    channel: "test:fail",
    messageMain: "No port is left.",
    stackMain: expect.stringContaining("failOnPurpose"),
  });
});
