/** Makes a text the name of a file that every system takes. Empty if nothing of the text is left. */
export function toFileName(text: string): string {
  return (
    text
      .replace(/[\p{Cc}/\\:*?"<>|]/gu, "-")
      // Files with a dot at the beginning are hidden, and Windows drops one at the end.
      .replace(/^[. ]+|[. ]+$/g, "")
      // Windows has devices with these names, whatever the extension.
      .replace(/^(con|prn|aux|nul|com\d|lpt\d)(?=\.|$)/i, "$1-")
  );
}
