const names = String.raw`(?:(?:passw(?:or)?d|passphrase|token|secret|(?:api|auth|private|access)[-_ ]?key)[\w-]*|pass|pwd)`;
/** What stands before a secret, for example in JSON, in PHP, in a command line and in SQL. */
const introductions = [
  String.raw`${names}\\*["']?\s*[:=]\s*`,
  String.raw`${names}\\*["']\s*,\s*`,
  String.raw`(?<![\w-])-[\w-]*${names}\s+`,
  String.raw`identified by\s+`,
].join("|");
/** In JSON within JSON, quotes have backslashes, and those inside the text have more of them. */
const value = String.raw`(?:(?<quote>\\*["']).*?(?:(?<!\\)\k<quote>|$)|\[[^\]]*|[^\s"'\\&,;}]+)`;

const patterns: [RegExp, string][] = [
  [/-----BEGIN [A-Z ]*PRIVATE KEY-----.*?(?:-----END [A-Z ]*PRIVATE KEY-----|$)/g, "[REDACTED]"],
  [/((?:authorization|cookie)\\*["']?\s*[:=]\s*\\*["']?)[^"'\\]+/gi, "$1[REDACTED]"],
  [/\b(Bearer|Basic) +[\w.~+/=-]+/gi, "$1 [REDACTED]"],
  // One-time keys are in the queries of addresses.
  [/\?[^\s"'\\=?]+=[^\s"'\\]*/g, "?[REDACTED]"],
  [/(:\/\/)[^\s/@"']+@/g, "$1[REDACTED]@"],
  [new RegExp(`(${introductions})${value}`, "gi"), "$1[REDACTED]"],
];

/**
 * Removes passwords, tokens and keys from a line of a log. Our own log has none to begin with, but it quotes other
 * programs, and the web server logs the addresses that it is asked for.
 */
export function redactSecrets(line: string): string {
  return patterns.reduce((text, [pattern, replacement]) => text.replace(pattern, replacement), line);
}
