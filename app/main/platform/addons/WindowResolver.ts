import { readFileSync } from "node:fs";
import Module, { createRequire, findPackageJSON, isBuiltin, registerHooks } from "node:module";
import { dirname, posix, relative, sep } from "node:path";
import { pathToFileURL } from "node:url";

/** What pages get in place of a package's files and of what these require. They do without what is `false`. */
interface Replacements {
  folder: string;
  table: ReadonlyMap<string, string | false>;
}

/**
 * Finds the modules that add-ons require in windows. Many packages have other files for pages than for Node. Use a new
 * resolver each time, because it remembers the manifests that it has read.
 */
export class WindowResolver {
  /** By the folder of the modules that they apply to. */
  readonly #replacements = new Map<string, Replacements>();

  /** All modules of a package find the same packages, so these are looked up only once. */
  readonly #packages = new Map<string, string | null | undefined>();

  constructor() {
    // Here, Node remembers where it has found modules, even if authors have moved them since.
    Object.assign(Module, { _pathCache: Object.create(null) });
  }

  /** Returns null for a module that is empty in pages, and undefined if there is none. */
  resolve(path: string, name: string): string | null | undefined {
    if (name.startsWith(".")) return this.#find(path, name);
    const key = `${this.#read(path).folder} ${name}`;
    if (!this.#packages.has(key)) this.#packages.set(key, this.#find(path, name));
    return this.#packages.get(key);
  }

  #find(path: string, name: string): string | null | undefined {
    try {
      const replacement = name.startsWith(".") ? undefined : this.#replace(path, name);
      if (replacement !== undefined || isBuiltin(name)) return replacement;
      const found = resolveForPage(path, name);
      const { folder } = this.#read(found);
      const replaced = this.#replace(found, shorten(`./${relative(folder, found).split(sep).join("/")}`));
      return replaced === undefined ? found : replaced;
    } catch {
      // Packages try to load some modules that are optional.
      return undefined;
    }
  }

  #replace(path: string, name: string): string | null | undefined {
    const { folder, table } = this.#read(path);
    const replacement = table.get(name);
    return replacement ? resolveForPage(`${folder}/`, replacement) : replacement === false ? null : undefined;
  }

  #read(path: string): Replacements {
    const folder = dirname(path);
    const replacements = this.#replacements.get(folder) ?? readReplacements(path);
    this.#replacements.set(folder, replacements);
    return replacements;
  }
}

/** Reads them from the manifest of the package that contains the module. Only older packages have them there. */
function readReplacements(path: string): Replacements {
  const manifestPath = findPackageJSON(pathToFileURL(path));
  // Without a manifest, Node returns the module itself.
  if (manifestPath === undefined || manifestPath === path) return { folder: dirname(path), table: new Map() };
  const manifest = JSON.parse(readFileSync(manifestPath, "utf8")) as {
    main?: string;
    browser?: string | Record<string, string | false>;
  };
  const { main = "index.js", browser = {} } = manifest;
  const entries = typeof browser === "string" ? { [`./${main}`]: `./${browser}` } : browser;
  const table = new Map(Object.entries(entries).map(([name, replacement]) => [shorten(name), replacement]));
  return { folder: dirname(manifestPath), table };
}

/** Manifests may leave out the end of a file's name, like `require`. */
function shorten(name: string): string {
  return name.startsWith(".") ? `./${posix.normalize(name).replace(/(^|\/)index\.js$|\.js$/, "")}` : name;
}

/** Newer packages distinguish pages in their `exports`. Node reads these itself. */
function resolveForPage(path: string, name: string): string {
  const hooks = registerHooks({
    resolve: (specifier, context, nextResolve) =>
      nextResolve(specifier, { ...context, conditions: ["browser", "require"] }),
  });
  try {
    return createRequire(path).resolve(name);
  } finally {
    hooks.deregister();
  }
}
