import { existsSync } from "node:fs";
import { readFile, realpath, stat } from "node:fs/promises";
import { createRequire } from "node:module";
import { extname } from "node:path";
import { compileFunction } from "node:vm";
import { getAddonKey, windowModules } from "../../../shared/constants/addons.ts";
import type { AddonRecord } from "../../../shared/types/AddonRecord.ts";
import { WindowResolver } from "./WindowResolver.ts";

interface WindowModule {
  /** Changes with the file. */
  version: string;
  /** The body of a function. */
  code: string;
  /** The modules of the same package that it requires, by the names that it uses. Null stands for an empty module. */
  files: Record<string, string | null>;
  /** The packages that it requires. These may be replaced by other versions. */
  packages: string[];
}

/** Finds `require("…")`, also after `...`. Whatever it finds in comments and texts does no harm. */
const requireCall = /(?<![\w$]|(?<!\.\.)\.)_*require\(\s*(["'`])([^"'`\n]+)\1\s*\)/g;
const shared: readonly string[] = windowModules;

/** By path. While an author works on an add-on, its window loads often, and most of its modules stay as they are. */
const known = new Map<string, WindowModule>();

/**
 * Returns a script with an add-on's window entry and all modules that it requires. A page can load neither files nor
 * texts as code by itself, so each module is a function that the page calls when the module is required.
 */
export async function bundleWindowEntry(addon: AddonRecord): Promise<string> {
  const table = `(globalThis.orvelAddons ??= {})[${JSON.stringify(getAddonKey(addon))}]`;
  const main = findEntry(addon.renderer!);
  // This tells the window that the file is missing.
  if (!main) return `${table} = null;`;
  const resolver = new WindowResolver();
  const modules = new Map([[main, readModule(main, resolver)]]);
  const scripts: string[] = [];
  // Modules that are found on the way come last, and the loop comes to them too.
  for (const [path, reading] of modules) {
    const { code, files, packages } = await reading;
    const requires = { ...files, ...findModules(path, packages, resolver) };
    for (const found of Object.values(requires)) {
      if (found !== null && !modules.has(found)) modules.set(found, readModule(found, resolver));
    }
    const parameters = "exports, require, module, __filename, __dirname, global";
    scripts.push(`${JSON.stringify(path)}: { requires: ${JSON.stringify(requires)}, run(${parameters}) {${code}\n} }`);
  }
  const head = `folder: ${JSON.stringify(await realpath(addon.addonDir))}, entry: ${JSON.stringify(main)}`;
  return `${table} = { ${head}, modules: {\n${scripts.join(",\n")}\n} };`;
}

/** The entry may also be a folder, or a file without its ending. */
function findEntry(entry: string): string | undefined {
  try {
    return createRequire(import.meta.url).resolve(entry);
  } catch {
    return undefined;
  }
}

async function readModule(path: string, resolver: WindowResolver): Promise<WindowModule> {
  // Package managers give all files the same time of modification.
  const { ctimeMs, size } = await stat(path);
  const version = `${ctimeMs} ${size}`;
  const last = known.get(path);
  // The author may have moved what an unchanged module requires.
  const isCurrent = last?.version === version && Object.values(last.files).every((file) => !file || existsSync(file));
  if (isCurrent) return last;
  const code = await readCode(path);
  const names = [...new Set([...code.matchAll(requireCall)].map(([, , name]) => name!))];
  const ownNames = names.filter((name) => name.startsWith("."));
  const packages = names.filter((name) => !name.startsWith(".") && !shared.includes(name));
  const module = { version, code, files: findModules(path, ownNames, resolver), packages };
  // Otherwise, the author may be about to add what is missing.
  if (Object.keys(module.files).length === ownNames.length) known.set(path, module);
  return module;
}

/** Leaves out what is missing. */
function findModules(path: string, names: string[], resolver: WindowResolver): Record<string, string | null> {
  const found = names.map((name) => [name, resolver.resolve(path, name)] as const);
  return Object.fromEntries(found.filter((entry): entry is [string, string | null] => entry[1] !== undefined));
}

/** Returns the body of a function. If the module isn't valid, it fails when it is required, as it does in Node. */
async function readCode(path: string): Promise<string> {
  try {
    const source = (await readFile(path, "utf8")).replace(/^\uFEFF?(#!.*)?/, "");
    if (extname(path) === ".json") return `module.exports = ${JSON.stringify(JSON.parse(source))};`;
    return await toCommonJs(source, path);
  } catch (error) {
    const { message, stack = "" } = error as Error;
    // The stack of a syntax error begins with the module and its line.
    const [place] = stack.startsWith(path) ? stack.split("\n") : [path];
    return `throw new SyntaxError(${JSON.stringify(`${message} in ${place}`)});`;
  }
}

/** Many packages consist of ES modules only. A function can't contain them. */
async function toCommonJs(source: string, path: string): Promise<string> {
  const check = (code: string) => void compileFunction(code, [], { filename: path });
  try {
    check(source);
    return source;
  } catch (error) {
    if (!/^\s*(import|export)\b|[;}]\s*(import|export)\b/m.test(source)) throw error;
  }
  const { transform } = await import("sucrase");
  const { code } = transform(source, { transforms: ["imports"], filePath: path });
  check(code);
  return code;
}
