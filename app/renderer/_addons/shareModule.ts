import type { BlockingPageShell } from "../../shell/shell.ts";

export type AnyFunction = (...args: unknown[]) => unknown;

interface Members {
  functions: readonly string[];
  /** Everything else. It is read when it is first used. */
  values: readonly string[];
}

/**
 * Creates a copy of an object of the main process, with other versions of its functions. Compilers turn `import` into
 * code that lists all members, which the objects from `desktopShell.remote` don't support.
 */
export function shareModule(
  name: string,
  { functions, values }: Members,
  map: (call: AnyFunction) => AnyFunction = (call) => call,
): Record<string, unknown> {
  const remote = (window.desktopShell as BlockingPageShell).remote<Record<string, unknown>>(name);
  const module: Record<string, unknown> = {};
  for (const member of functions) module[member] = map((...args) => (remote[member] as AnyFunction)(...args));
  for (const member of values) {
    let value: unknown;
    Object.defineProperty(module, member, { enumerable: true, get: () => (value ??= remote[member]) });
  }
  return module;
}
