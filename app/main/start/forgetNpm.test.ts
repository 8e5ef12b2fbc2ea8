import { delimiter, join } from "node:path";
import { expect, test } from "vitest";
import { forgetNpm } from "./forgetNpm.ts";

const programs = join("/orvel", "node_modules", ".bin");

test.each([
  ["by npm", { npm_execpath: "/npm-cli.js", npm_config_prefix: "/usr", NODE: "/node", INIT_CWD: "/orvel" }, {}, "/bin"],
  ["by itself", { npm_config_prefix: "/own" }, { npm_config_prefix: "/own" }, programs + delimiter + "/bin"],
])("an application started %s leaves users their own settings", (_, given, left, path) => {
  const environment: NodeJS.ProcessEnv = { ...given, HOME: "/ann", PATH: programs + delimiter + "/bin" };
  forgetNpm(environment);
  expect(environment).toEqual({ ...left, HOME: "/ann", PATH: path });
});
