import { execFileSync } from "node:child_process";
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "orvel-addon-"));
});
afterEach(() => rmSync(folder, { recursive: true }));

test.each([
  ["required", "addon.cjs", `exports.hooks = require("@gettarnwell/orvel/main").HooksMain; require("punycode");`],
  ["imported", "addon.mjs", `export { HooksMain as hooks } from "@gettarnwell/orvel/main"; import "punycode";`],
])("an add-on gets the application's own objects when they are %s", (_how, name, code) => {
  writeFileSync(join(folder, name), code);
  const address = (path: string) => JSON.stringify(new URL(path, import.meta.url).href);
  const application = `
    import { HooksMain } from ${address("../../../shared/hooks/HooksMain.ts")};
    import { moduleResolutionMain } from ${address("./moduleResolutionMain.ts")};
    moduleResolutionMain();
    const { hooks } = await import(${JSON.stringify(join(folder, name))});
    console.log(hooks === HooksMain);`;
  const args = ["--input-type=module", "--eval", application];
  expect(execFileSync(process.execPath, args, { encoding: "utf8" })).toBe("true\n");
});
