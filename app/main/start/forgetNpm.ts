import { delimiter } from "node:path";

/**
 * Removes the environment variables that npm sets when it starts the application. Otherwise, shells and editors that
 * the user opens from here would inherit them, and npm there would work on the application and run its Node.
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
