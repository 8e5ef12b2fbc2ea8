import { realpathSync } from "node:fs";
import { createRequire, type LoadHookSync, registerHooks, type ResolveHookSync } from "node:module";
import { sep } from "node:path";
import { pathToFileURL } from "node:url";

// Packages can be upgraded in place while the application runs, but Node caches the modules that it has loaded.
// CommonJS modules can be removed from the cache. ES modules can't, so each load of a package gives its modules new
// URLs, which end in `?load=` and a number.

const require = createRequire(import.meta.url);
const entryScheme = "orvel-addon:";
let loads = 0;

/** Runs a package's module as it is on disk now, and returns its exports. */
export function loadAddonModule(addonDir: string, modulePath: string): unknown {
  if (loads++ === 0) registerHooks({ resolve, load });
  const folder = realpathSync(addonDir) + sep;
  for (const path of Object.keys(require.cache)) if (path.startsWith(folder)) delete require.cache[path];
  const exported = require(`${entryScheme}${pathToFileURL(modulePath).href}?load=${loads}`) as object;
  // For a CommonJS module, this member holds the original `module.exports`.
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
  // `require` takes a path, which can't include the number. `import` takes a URL, which can.
  const address = JSON.stringify(url.slice(entryScheme.length));
  const source = `import * as addon from ${address}; export { addon as "module.exports" };`;
  return { format: "module", source, shortCircuit: true };
};
