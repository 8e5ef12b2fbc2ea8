import { requireModule } from "../_helpers/moduleResolution.ts";

interface AddonModule {
  /** The paths of the modules that this one requires, by the names that it uses for them. Null is an empty module. */
  requires: Record<string, string | null>;
  run(
    exports: unknown,
    require: (name: string) => unknown,
    module: { exports: unknown },
    filename: string,
    dirname: string,
    global: object,
  ): void;
  /** Set as soon as the module begins to run, because modules may require each other. */
  module?: { exports: unknown };
}

/** An add-on's window entry, as the main process has put it together. */
export interface AddonScript {
  /** The add-on's own folder. Its `addonDir` can be a link to it. */
  folder: string;
  /** The path of the module that starts the add-on. */
  entry: string;
  modules: Record<string, AddonModule>;
}

/** Returns the exports of a CommonJS module of an add-on. Runs the module if this is its first use. */
export function runModule(script: AddonScript, path: string): unknown {
  const found = script.modules[path]!;
  if (found.module) return found.module.exports;
  const module = { exports: {} as unknown };
  found.module = module;
  const require = (name: string) => {
    const required = Object.hasOwn(found.requires, name) ? found.requires[name] : undefined;
    if (required === null) return {};
    return required === undefined ? requireModule(name) : runModule(script, required);
  };
  const folder = path.replace(/[/\\][^/\\]*$/, "");
  try {
    found.run.call(module.exports, module.exports, require, module, path, folder, globalThis);
  } catch (error) {
    delete found.module;
    throw error;
  }
  return module.exports;
}
