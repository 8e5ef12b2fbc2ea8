import { readText } from "../../shared/helpers/readText.ts";
import type { AddonRecord } from "../../shared/types/AddonRecord.ts";
import { getAddonFileAddress } from "../_addons/addonFiles.ts";

/** Pictures of add-ons that name no colour are drawn for this one, in both themes. */
const DEFAULT_COLOR = "#c7c4c4";

/** Returns what an installed add-on's manifest tells users. Authors write it, so it may contain values of any type. */
export function describeAddon(addon: AddonRecord) {
  const { author, repository, bugs } = addon;
  const icon = readText(addon.icon);
  return {
    slug: readText(addon.slug),
    developer: readText(readMember(author, "name")),
    description: readText(addon.description),
    license: readText(addon.license),
    homepage: readText(addon.homepage),
    repository: readText(repository) ?? readText(readMember(repository, "url")),
    support: readText(readMember(bugs, "url")),
    iconAddress: icon && getAddonFileAddress(addon, icon),
    color: readText(addon.bgColor) ?? (icon && DEFAULT_COLOR),
  };
}

function readMember(value: unknown, name: string): unknown {
  return (value as Record<string, unknown> | null | undefined)?.[name];
}
