/** The folder of the add-ons that are installed together with the application, relative to the application's folder. */
export const BUNDLED_ADDON_PATH = "../node_modules/@gettarnwell";

const bundledAddons: readonly string[] = [];

/** Whether an add-on runs even when the user has not enabled it. */
export function isBundledAddon(name: string): boolean {
  return bundledAddons.includes(name);
}
