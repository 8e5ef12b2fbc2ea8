import { createRequire, registerHooks } from "node:module";
import { pathToFileURL } from "node:url";

/** Lets add-ons import the application by its package name. They get the application's own modules, never a copy. */
export function moduleResolutionMain(): void {
  const modules = new Map([
    ["@gettarnwell/orvel", new URL("../../../api/index.ts", import.meta.url).href],
    ["@gettarnwell/orvel/main", new URL("../../../api/main.ts", import.meta.url).href],
    // Node's built-in `punycode` is deprecated and prints a warning. The npm package has the same code.
    ["punycode", pathToFileURL(createRequire(import.meta.url).resolve("punycode/")).href],
  ]);
  registerHooks({
    resolve(specifier, context, nextResolve) {
      const url = modules.get(specifier);
      // `nextResolve` would reject a URL that comes from a `require` call, so return it directly.
      return url ? { url, shortCircuit: true } : nextResolve(specifier, context);
    },
  });
}
