import type { AddonRecord } from "../types/AddonRecord.ts";

/** The folder of the add-ons that are installed together with the application, relative to the application's folder. */
export const BUNDLED_ADDON_PATH = "../node_modules/@gettarnwell";

const bundledAddons: readonly string[] = [];

/** Whether an add-on runs even when the user has not enabled it. */
export function isBundledAddon(name: string): boolean {
  return bundledAddons.includes(name);
}

/** What add-ons share with the window that they run in. An add-on never gets its own copy of these modules. */
export const windowModules = [
  "@gettarnwell/orvel",
  "@gettarnwell/orvel/renderer",
  "react",
  "react/jsx-runtime",
  "react/jsx-dev-runtime",
  "react-dom",
  "react-dom/client",
  "react-router-dom",
] as const;

/** Identifies an add-on in the addresses of its files. */
export function getAddonKey({ name, version }: Pick<AddonRecord, "name" | "version">): string {
  return `${name}@${version}`;
}
