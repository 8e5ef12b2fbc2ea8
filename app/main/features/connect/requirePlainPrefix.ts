/** Stricter than for archives: on hosting platforms, the prefix of a site's tables becomes part of commands. */
export function requirePlainPrefix(prefix: unknown): string {
  if (typeof prefix !== "string" || !/^\w+$/.test(prefix))
    throw new Error(`"${String(prefix)}" can't be the prefix of a site's tables.`);
  return prefix;
}
