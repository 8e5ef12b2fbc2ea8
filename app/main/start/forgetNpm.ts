import { delimiter } from "node:path";

/**
 * Takes out what npm sets for the scripts that it runs, such as the start of the application. Shells and editors that
 * the user opens from here would inherit it: their own npm would then work on the application, and run its Node.
 */
export function forgetNpm(environment = process.env): void {
  if (!environment.npm_execpath) return;
  for (const name of Object.keys(environment)) {
    if (/^npm_|^(COLOR|INIT_CWD|NODE)$/.test(name)) delete environment[name];
  }
  environment.PATH = (environment.PATH ?? "")
    .split(delimiter)
    .filter((folder) => !/[\\/](node_modules[\\/]\.bin|node-gyp-bin)$/.test(folder))
    .join(delimiter);
}
