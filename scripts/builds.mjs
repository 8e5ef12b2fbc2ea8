// What the set-up builds from the application's sources, and whether that is still up to date.
import { existsSync, readdirSync, statSync } from "node:fs";
import { join, resolve } from "node:path";
import { fileURLToPath } from "node:url";

const projectPath = fileURLToPath(new URL("..", import.meta.url));

/** For each build, its configuration, one of its files, and the folders with its sources. */
export const builds = {
  windows: {
    config: "vite.config.ts",
    file: "build/windows/app.html",
    folders: ["app/renderer", "app/shared", "app/shell"],
  },
  "main process": {
    config: "vite.main.config.ts",
    file: "build/main/main.js",
    folders: ["app/api", "app/main", "app/node", "app/shared", "app/shell"],
  },
};

export function isUpToDate({ config, file, folders }) {
  const built = resolve(projectPath, file);
  if (!existsSync(built)) return false;
  const builtMs = statSync(built).mtimeMs;
  return [...folders, config, "package-lock.json"].every(
    (source) => newestChange(resolve(projectPath, source)) < builtMs,
  );
}

function newestChange(path) {
  // An editor's lock may lead nowhere, and what it saves for a moment may be gone again.
  const status = statSync(path, { throwIfNoEntry: false });
  if (!status?.isDirectory()) return status?.mtimeMs ?? 0;
  return Math.max(status.mtimeMs, ...readdirSync(path).map((name) => newestChange(join(path, name))));
}
