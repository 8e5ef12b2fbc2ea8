import { realpathSync } from "node:fs";
import { createRequire, type LoadHookSync, registerHooks, type ResolveHookSync } from "node:module";
import { sep } from "node:path";
import { pathToFileURL } from "node:url";

// Packages are upgraded while the application runs, in the same folder, and Node keeps what it has loaded. CommonJS
// modules can be forgotten. ES modules can't, so each load of a package gives its modules addresses of their own, which
// end in `?load=` and a number.

const require = createRequire(import.meta.url);
const entryScheme = "orvel-addon:";
let loads = 0;

/** Runs a package's module as it now lies on the disk, and gives what it exports. */
export function loadAddonModule(addonDir: string, modulePath: string): unknown {
  if (loads++ === 0) registerHooks({ resolve, load });
  const folder = realpathSync(addonDir) + sep;
  for (const path of Object.keys(require.cache)) if (path.startsWith(folder)) delete require.cache[path];
  const exported = require(`${entryScheme}${pathToFileURL(modulePath).href}?load=${loads}`) as object;
  // What a CommonJS module exports, as it stands.
  return "module.exports" in exported ? exported["module.exports"] : exported;
}

const resolve: ResolveHookSync = (specifier, context, nextResolve) => {
  if (specifier.startsWith(entryScheme)) return { url: specifier, format: "module", shortCircuit: true };
  const resolved = nextResolve(specifier, context);
  const [number] = /\?load=\d+$/.exec(context.parentURL ?? "") ?? [];
  return number && specifier.startsWith(".") ? { ...resolved, url: resolved.url + number } : resolved;
};

const load: LoadHookSync = (url, context, nextLoad) => {
  if (!url.startsWith(entryScheme)) return nextLoad(url, context);
  // `require` takes a path, which can't carry the number, but an `import` takes an address.
  const address = JSON.stringify(url.slice(entryScheme.length));
  const source = `import * as addon from ${address}; export { addon as "module.exports" };`;
  return { format: "module", source, shortCircuit: true };
};
