import { createRequire, registerHooks } from "node:module";
import { pathToFileURL } from "node:url";

/** Add-ons import the application by its package name and get the application's own modules, never a copy. */
export function moduleResolutionMain(appPath: string): void {
  const modules = new Map([
    ["@gettarnwell/orvel", pathToFileURL(`${appPath}/api/index.ts`).href],
    ["@gettarnwell/orvel/main", pathToFileURL(`${appPath}/api/main.ts`).href],
    // Node's own module of this name is going away and warns; the package is the same code.
    ["punycode", pathToFileURL(createRequire(import.meta.url).resolve("punycode/")).href],
  ]);
  registerHooks({
    resolve(specifier, context, nextResolve) {
      const url = modules.get(specifier);
      // Handed on, an address would be refused to those who `require` it.
      return url ? { url, shortCircuit: true } : nextResolve(specifier, context);
    },
  });
}
