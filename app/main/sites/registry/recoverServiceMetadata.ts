/*
 * Fills gaps in the service records of a site. Missing services first get a bare entry, so that
 * one loop can then treat old and new entries alike: it works out defaults and copies in those
 * that the entry lacks. A service without a preferred version is neither added nor changed.
 */
import { getPreferredVersions } from "../../../shared/constants/preferredVersions.ts";
import { SiteServiceType } from "../../../shared/constants/siteRecords.ts";
import { VuzererorServiceSharedUtils } from "../../../shared/helpers/VuzererorServiceSharedUtils.ts";
import type { SiteService, SiteServices } from "../../../shared/types/SiteJSON.ts";

const recoverableFields = ["version", "type", "role"] as const;
type RecoverableField = (typeof recoverableFields)[number];

interface Recovery {
  recovered: boolean;
  /** By service. */
  repairedFields: Record<string, RecoverableField[]>;
}

/**
 * Gives the application's own services what they can't run without, and adds missing ones. The map is changed in place.
 * Version hints, by service, stand before the preferred versions.
 */
export function recoverServiceMetadata(
  services: SiteServices,
  versionHints: Record<string, string | undefined> = {},
  missingServices: string[] = [],
): Recovery {
  const preferredVersions: Record<string, { binVersion: string } | undefined> = getPreferredVersions();
  for (const name of missingServices) {
    // An entry that is there already is kept. A new one holds just its name, and the loop below
    // fills in the rest.
    if (preferredVersions[name]) services[name] ??= { name } as SiteService;
  }

  const repairedFields: Recovery["repairedFields"] = {};
  for (const [name, service] of Object.entries(services)) {
    const preferredVersion = preferredVersions[name]?.binVersion;
    if (!preferredVersion) continue;
    const defaults: Pick<SiteService, RecoverableField> = {
      version: versionHints[name] ?? preferredVersion,
      type: SiteServiceType.VUZEREROR,
      role: VuzererorServiceSharedUtils.getRoleByServiceName(name),
    };
    // Null and undefined count as lacking, an empty text does not. A field without a default, such
    // as the role of Mailpit, is not reported as repaired.
    const fields = recoverableFields.filter((field) => (service[field] ?? null) === null && defaults[field]);
    if (fields.length === 0) continue;
    // With a null version and the hint "8.1.2", PHP gets that version and keeps its own type and
    // role.
    Object.assign(service, Object.fromEntries(fields.map((field) => [field, defaults[field]])));
    repairedFields[name] = fields;
  }
  return { recovered: Object.keys(repairedFields).length > 0, repairedFields };
}
