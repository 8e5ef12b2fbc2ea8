/** Turns a site's name into a word for folder and domain names. It is empty when the name has no such character. */
export function formatSiteNicename(name: string): string {
  return name
    .replace(/[^a-zA-Z0-9\s-]/g, "")
    .replace(/[\s-]+/g, "-")
    .replace(/^-|-$/g, "")
    .toLowerCase();
}
