import { processContext } from "../processContext.ts";
import { unslashit } from "./trailingSlashes.ts";

/** Puts the home folder in the place of a leading "~" and takes away trailing slashes. What is no text stays as it is. */
export function formatHomePath<T>(path: T, untrailingslashit?: boolean): T;
export function formatHomePath(path: unknown, untrailingslashit = true): unknown {
  if (typeof path !== "string") return path;
  const fullPath = /^~[\\/]/.test(path) ? getHomePath() + path.slice(1) : path;
  return untrailingslashit ? unslashit(fullPath) : fullPath;
}

function getHomePath(): string {
  // Without it, sites would land in a folder called "~" somewhere.
  if (!processContext.homePath) throw new Error("This process does not know the user's home folder.");
  return processContext.homePath;
}
