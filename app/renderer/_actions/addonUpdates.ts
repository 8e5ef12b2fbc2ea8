import { diff, gt, parse, type ReleaseType } from "semver";

interface CatalogueAddon {
  slug: string;
  /** Newest first. */
  releases?: readonly { version: string }[] | null;
}

/** How much newer the catalogue's version is, or false when it is not. */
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
