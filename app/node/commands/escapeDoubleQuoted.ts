/** Escapes a text for use between double quotes in a POSIX shell. */
export function escapeDoubleQuoted(text: string): string {
  return text.replace(/[\\"$`]/g, "\\$&");
}
