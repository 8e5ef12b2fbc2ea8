/** Takes the slashes from the end of a path, and after them the backslashes. What is no text stays as it is. */
export function unslashit<T>(path: T): T;
export function unslashit(path: unknown): unknown {
  return typeof path === "string" ? path.replace(/\/+$/, "").replace(/\\+$/, "") : path;
}

/** Ends a path in exactly one slash. */
export function slashit<T>(path: T): T;
export function slashit(path: unknown): unknown {
  return typeof path === "string" ? `${unslashit(path)}/` : path;
}
