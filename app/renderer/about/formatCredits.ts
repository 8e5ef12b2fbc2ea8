/** The file is wrapped at a width that the small window doesn't have. A line end between two words becomes a space. */
export function formatCredits(html: string): string {
  return html.replace(/([a-z\d,.()]+)\n([a-z\d,.()]+)/gi, "$1 $2").replace(/ {3,}/g, "");
}
