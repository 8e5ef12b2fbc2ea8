import { processContext } from "../processContext.ts";
import { unslashit } from "./trailingSlashes.ts";

/** Replaces a leading "~" with the home folder and removes trailing slashes. Leaves all but strings unchanged. */
export function formatHomePath<T>(path: T, untrailingslashit?: boolean): T;
export function formatHomePath(path: unknown, untrailingslashit = true): unknown {
  if (typeof path !== "string") return path;
  const fullPath = /^~[\\/]/.test(path) ? getHomePath() + path.slice(1) : path;
  return untrailingslashit ? unslashit(fullPath) : fullPath;
}

function getHomePath(): string {
  // Otherwise, sites would end up in a folder called "~" somewhere.
  if (!processContext.homePath) throw new Error("This process does not know the user's home folder.");
  return processContext.homePath;
}
