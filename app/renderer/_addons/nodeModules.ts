import { windowNodeModules } from "../../shared/constants/windowNodeModules.ts";
import { fileSystem } from "./fileSystem.ts";
import { shareModule } from "./shareModule.ts";

/** The parts of Node's modules that add-ons can use in windows. Each call waits for the answer of the main process. */
export const nodeModules: Readonly<Record<string, unknown>> = {
  fs: fileSystem,
  "fs/promises": fileSystem,
  os: shareModule("os", windowNodeModules.os),
  // Add-ons call functions such as `path.join` often, and always get the same result for the same arguments.
  path: shareModule("path", windowNodeModules.path, (call) => {
    const results = new Map<string, unknown>();
    return (...args) => {
      const key = JSON.stringify(args);
      if (!results.has(key)) results.set(key, call(...args));
      return results.get(key);
    };
  }),
};
