import { execFileSync } from "node:child_process";
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";

// Add-ons get the modules that Node has loaded, but the test runner has its own copies. So this test starts a process.

test("a package registers its service while it is loaded, and anew after the service was deregistered", () => {
  const folder = mkdtempSync(join(tmpdir(), "orvel-service-"));
  const addonDir = join(folder, "vuzereror-services", "mailpit-1.24.1+2");
  mkdirSync(join(addonDir, "bin", "linux"), { recursive: true });
  writeFileSync(join(addonDir, "bin", "linux", "mailpit"), "");
  writeFileSync(
    join(addonDir, "package.json"),
    JSON.stringify({ name: "mailpit", productName: "Mailpit", version: "1.24.1+2", main: "main.js" }),
  );
  writeFileSync(
    join(addonDir, "main.js"),
    `const { join } = require("node:path");
     const { VuzererorService, registerVuzererorService } = require("@gettarnwell/orvel/main");
     class Mailpit extends VuzererorService {
       get serviceName() { return "mailpit"; }
       get label() { return "Mailpit"; }
       get binVersion() { return "1.24.1"; }
       get bins() { return { [process.platform]: { mailpit: join(__dirname, "bin/linux/mailpit") } }; }
     }
     exports.default = class { constructor() { registerVuzererorService(Mailpit, "mailpit", "1.24.1"); } };`,
  );
  const address = (path: string) => JSON.stringify(new URL(path, import.meta.url).href);
  const application = `
    import { processContext } from ${address("../shared/processContext.ts")};
    import { moduleResolutionMain } from ${address("../main/platform/addons/moduleResolutionMain.ts")};
    import { createServiceContainer } from ${address("../main/start/createServiceContainer.ts")};
    const shellPaths = { appPath: ${JSON.stringify(join(import.meta.dirname, ".."))}, resourcesPath: "/none" };
    Object.assign(processContext, { shellPaths: { ...shellPaths, userDataPath: ${JSON.stringify(folder)} } });
    moduleResolutionMain();
    const { services } = createServiceContainer({ desktopShell: {}, env: {} });
    const tell = () => console.log(JSON.stringify(services.vuzererorServices.getRegisteredServices()));
    services.addonLoader.loadAddonsInRepos();
    tell();
    services.vuzererorServices.deregisterService("mailpit", "1.24.1");
    tell();
    services.addonLoader.loadAddonsInRepos();
    tell();`;
  const args = ["--input-type=module", "--eval", application];
  const [first, deregistered, again] = execFileSync(process.execPath, args, { encoding: "utf8" }).trim().split("\n");
  rmSync(folder, { recursive: true });
  expect(JSON.parse(first!)).toEqual({
    mailpit: {
      "1.24.1": {
        name: "mailpit",
        label: "Mailpit",
        version: "1.24.1+2",
        binVersion: "1.24.1",
        registered: true,
        platform: "linux",
      },
    },
  });
  expect(deregistered).toBe("{}");
  expect(again).toBe(first);
});
