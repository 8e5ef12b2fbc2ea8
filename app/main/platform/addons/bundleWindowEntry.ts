import { readFile } from "node:fs/promises";
import { createRequire, isBuiltin } from "node:module";
import { extname } from "node:path";
import { windowModules } from "../../../shared/constants/addons.ts";

/** Finds `require("…")`. Whatever it finds in comments and texts does no harm. */
const requireCall = /(?<![\w$.])_*require\(\s*(["'`])([^"'`\n]+)\1\s*\)/g;
const shared: readonly string[] = windowModules;

/**
 * Returns a script with an add-on's window entry and all modules that it requires. A page can load neither files nor
 * texts as code by itself, so each module is a function that the page calls when the module is required.
 */
export async function bundleWindowEntry(key: string, entry: string): Promise<string> {
  const table = `(globalThis.orvelAddons ??= {})[${JSON.stringify(key)}]`;
  const main = resolve(createRequire(import.meta.url), entry);
  // This tells the window that the file is missing. Otherwise, it would seem to have a syntax error.
  if (!main) return `${table} = null;`;
  const modules = new Map<string, Promise<string>>();
  const add = (path: string) => {
    if (!modules.has(path)) modules.set(path, wrapModule(path, add));
  };
  add(main);
  // Reading a module adds those that it requires, and the loop comes to them too.
  const wrapped: string[] = [];
  for (const [path, code] of modules) wrapped.push(`${JSON.stringify(path)}: ${await code}`);
  return `${table} = { entry: ${JSON.stringify(main)}, modules: {\n${wrapped.join(",\n")}\n} };`;
}

async function wrapModule(path: string, add: (path: string) => void): Promise<string> {
  const source = (await readFile(path, "utf8")).replace(/^\uFEFF?(#!.*)?/, "");
  if (extname(path) === ".json")
    return `{ requires: {}, run(exports, require, module) { module.exports = ${source}; } }`;
  const requires: Record<string, string> = {};
  const require = createRequire(path);
  for (const [, , specifier] of source.matchAll(requireCall)) {
    if (specifier === undefined || shared.includes(specifier) || isBuiltin(specifier)) continue;
    const found = resolve(require, specifier);
    if (!found) continue;
    requires[specifier] = found;
    add(found);
  }
  const start = `{ requires: ${JSON.stringify(requires)}, run(exports, require, module, __filename, __dirname, global) {`;
  return `${start}${source}\n} }`;
}

/** Returns undefined if there is no such module. Packages try to load some that are optional. */
function resolve(require: NodeJS.Require, specifier: string): string | undefined {
  try {
    const path = require.resolve(specifier);
    return [".js", ".cjs", ".json"].includes(extname(path)) ? path : undefined;
  } catch {
    return undefined;
  }
}
