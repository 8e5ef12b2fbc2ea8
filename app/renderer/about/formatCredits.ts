/** The lines of the credits file are too long for the small window, so this joins them and lets them wrap. */
export function formatCredits(html: string): string {
  return html.replace(/([a-z\d,.()]+)\n([a-z\d,.()]+)/gi, "$1 $2").replace(/ {3,}/g, "");
}
