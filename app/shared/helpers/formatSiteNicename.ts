/** Domain labels have at most 63 characters. This leaves room for a number, as in "my-site-12". */
const usualLength = 60;

/** Converts a site's name for folder and domain names. Empty if it has no ASCII letters or digits. */
export function formatSiteNicename(name: string, mostCharacters = usualLength): string {
  return name
    .replace(/[^a-zA-Z0-9\s-]/g, "")
    .replace(/[\s-]+/g, "-")
    .replace(/^-/, "")
    .slice(0, mostCharacters)
    .replace(/-$/, "")
    .toLowerCase();
}
