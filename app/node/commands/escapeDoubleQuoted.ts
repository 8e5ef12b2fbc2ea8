/** Writes a text so that it means itself between the double quotes of a POSIX shell. */
export function escapeDoubleQuoted(text: string): string {
  return text.replace(/[\\"$`]/g, "\\$&");
}
