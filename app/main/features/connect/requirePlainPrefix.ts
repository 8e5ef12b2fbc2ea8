/** Stricter than for archives: on hosting platforms, the prefix of a site's tables becomes part of commands. */
export function requirePlainPrefix(prefix: string): string {
  if (!/^\w+$/.test(prefix)) throw new Error(`"${prefix}" can't be the prefix of a site's tables.`);
  return prefix;
}
