/** Removes the slashes from the end of a path, and then the backslashes. Returns everything but strings unchanged. */
export function unslashit<T>(path: T): T;
export function unslashit(path: unknown): unknown {
  return typeof path === "string" ? path.replace(/\/+$/, "").replace(/\\+$/, "") : path;
}

/** Makes a path end in exactly one slash. For new code: today's doesn't need it. */
export function slashit<T>(path: T): T;
export function slashit(path: unknown): unknown {
  return typeof path === "string" ? `${unslashit(path)}/` : path;
}
