/*
 * Bundles small add-ons from a temporary folder and runs the resulting script in a separate
 * context, with a minimal loader in place of the window's own. Cases write files, run the entry
 * and compare what it exports, so they cover resolving, converting and caching together. The
 * folder is new for each test, but the bundler's memory of modules lasts across runs within a
 * test, which the test about changed files relies on.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { runInNewContext } from "node:vm";
import { beforeEach, expect, test } from "vitest";
import { bundleWindowEntry } from "./bundleWindowEntry.ts";

interface Bundle {
  entry: string;
  modules: Record<string, { requires: Record<string, string | null>; run: (...args: unknown[]) => void }>;
}

let folder: string;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "orvel-window-"));
  // Vitest runs a function returned from `beforeEach` as cleanup after the test.
  return () => rmSync(folder, { recursive: true });
});

function write(files: Record<string, string | object>): void {
  for (const [name, content] of Object.entries(files)) {
    mkdirSync(dirname(join(folder, name)), { recursive: true });
    writeFileSync(join(folder, name), typeof content === "string" ? content : JSON.stringify(content));
  }
}

/** Returns what the entry exports in a window. */
async function run(): Promise<unknown> {
  const addon = { name: "tool", productName: "Tool", version: "1.0.0", addonDir: folder };
  const window: { orvelAddons?: Record<string, Bundle> } = {};
  // The object becomes the global of the new context, so what the script assigns to
  // `globalThis.orvelAddons` can be read from it afterwards.
  runInNewContext(await bundleWindowEntry({ ...addon, renderer: join(folder, "entry.js") }), window);
  const { entry, modules } = window.orvelAddons!["tool@1.0.0"]!;
  const load = (path: string): unknown => {
    const { requires, run: runModule } = modules[path]!;
    // Exports are not cached, so a module runs again at each `require`, and modules that require
    // each other would never finish loading here.
    const module = { exports: {} };
    const require = (name: string) => {
      const found = requires[name];
      // The bundler leaves out names that it can't resolve, whereas null marks a module that is
      // empty in pages.
      if (found === undefined) throw new Error(`${name} is missing`);
      return found === null ? {} : load(found);
    };
    runModule(module.exports, require, module);
    return module.exports;
  };
  return load(entry);
}

/**
 * This exports a function, so picking the Node file by mistake can't equal the expected text.
 */
const forNode = 'module.exports = require("node:crypto").randomUUID;';
const forPages = 'module.exports = "for pages";';

test.each<[string, Record<string, string | object>]>([
  [
    "distinguishes them in its exports",
    { "package.json": { exports: { browser: { require: "./page.cjs" }, default: "./node.js" } }, "page.cjs": forPages },
  ],
  ["names another main file", { "package.json": { main: "node", browser: "page.js" }, "page.js": forPages }],
  [
    "replaces one of its files",
    {
      "package.json": { main: "./lib/", browser: { "./lib/random.js": "./lib/page.js" } },
      "lib/index.js": 'module.exports = require("./random");',
      "lib/random.js": forNode,
      "lib/page.js": forPages,
    },
  ],
  [
    "leaves out what only Node has",
    {
      "package.json": { browser: { crypto: false, "./net.js": false } },
      "index.js":
        'module.exports = "for " + (Object.keys({ ...require("crypto"), ...require("./net") })[0] ?? "pages");',
      "net.js": "exports.node = true;",
    },
  ],
  [
    "consists of ES modules",
    {
      "package.json": { type: "module", exports: { node: "./node.js", default: "./page.js" } },
      "page.js": 'import { text } from "./text.js";export default text; export * from "./text.js";',
      "text.js": 'export const text = "for pages";',
    },
  ],
])("a window gets a package's files for pages if the package %s", async (_how, files) => {
  write({ "entry.js": 'const tool = require("tool"); module.exports = tool.default ?? tool;' });
  write(Object.fromEntries(Object.entries(files).map(([name, content]) => [`node_modules/tool/${name}`, content])));
  // Comes with every case. In the one with another main file, `main: "node"` leads to `node.js`,
  // which is shortened to `./node`, the same key that the manifest's `browser` text gets, and is
  // thus replaced by `page.js`.
  write({ "node_modules/tool/node.js": forNode });
  expect(await run()).toBe("for pages");
});

test("the next script has what the author has changed, installed and moved since", async () => {
  write({ "entry.js": 'module.exports = [require("./text"), require("tool")];', "text.js": "module.exports = 1;" });
  // The entry itself is remembered after this run, because its own file `./text` was found.
  // Packages are looked up anew for each script, so the next run finds `tool` although the entry
  // hasn't changed.
  await expect(run()).rejects.toThrow("tool is missing");
  write({ "text.js": "module.exports = 'two';", "node_modules/tool/index.js": "module.exports = 3;" });
  expect(await run()).toEqual(["two", 3]);
  // The remembered entry still points to `text.js`. As that path no longer exists, the entry is
  // read again and `./text` now leads to `text/index.js`.
  rmSync(join(folder, "text.js"));
  write({ "text/index.js": "module.exports = 'moved';" });
  expect(await run()).toEqual(["moved", 3]);
});

test("a module with a fault says where it is, and only when it is required", async () => {
  write({ "entry.js": 'try { require("./faulty"); } catch (error) { module.exports = error.message; }' });
  write({ "faulty.js": "\nconst = 1;" });
  expect(await run()).toBe(`Unexpected token '=' in ${join(folder, "faulty.js")}:2`);
});
