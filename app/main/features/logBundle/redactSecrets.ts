const secretNames = String.raw`[\w-]*(?:passw(?:or)?d|passphrase|token|secret|authorization|(?:api|auth|private|access)[-_ ]?key)[\w-]*`;
// In JSON within JSON, quotes have backslashes.
const quotedOrWord = String.raw`(?:(\\*["']).*?\2|[^\s"'\\&,;}]+)`;

const patterns: [RegExp, string][] = [
  [/-----BEGIN [A-Z ]*PRIVATE KEY-----.*?(?:-----END [A-Z ]*PRIVATE KEY-----|$)/g, "[REDACTED]"],
  [/\b(Bearer|Basic) +[\w.~+/=-]+/gi, "$1 [REDACTED]"],
  // One-time keys are in the queries of addresses.
  [/\?[\w%.[\]-]+=[^\s"'\\]*/g, "?[REDACTED]"],
  [/(:\/\/)[^\s/@"']+@/g, "$1[REDACTED]@"],
  [
    new RegExp(String.raw`(${secretNames}\\*["']?\s*[:=]\s*|--?${secretNames}\s+)${quotedOrWord}`, "gi"),
    "$1[REDACTED]",
  ],
];

/**
 * Removes passwords, tokens and keys from a line of a log. Our own log has none to begin with, but it quotes other
 * programs, and the web server logs the addresses that it is asked for.
 */
export function redactSecrets(line: string): string {
  return patterns.reduce((text, [pattern, replacement]) => text.replace(pattern, replacement), line);
}
