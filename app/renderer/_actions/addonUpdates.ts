import { diff, gt, parse, type ReleaseType } from "semver";

interface CatalogueAddon {
  slug: string;
  /** Newest first. */
  releases?: readonly { version: string }[] | null;
}

/** The kind of update that the catalogue offers ("major", "minor", …), or false if there is none. */
export function isAddonUpdateAvailable(
  installedVersion: string | undefined,
  catalogueVersion: string | undefined,
): ReleaseType | false {
  const installed = parse(installedVersion);
  const offered = parse(catalogueVersion);
  return installed && offered && gt(offered, installed) ? (diff(installed, offered) ?? false) : false;
}

export function computeAvailableAddonUpdateCount(
  installed: readonly { slug?: unknown; version: string }[] | undefined,
  catalogue: readonly CatalogueAddon[] = [],
): number | undefined {
  return installed?.filter((addon) => {
    const offered = catalogue.find(({ slug }) => slug === addon.slug);
    return isAddonUpdateAvailable(addon.version, offered?.releases?.[0]?.version);
  }).length;
}
