import type { SiteJSON } from "../../../shared/types/SiteJSON.ts";

/** Why a site can't be pushed or pulled, with what people read about it. */
export const connectIncompatibilities = {
  zephal: "Connect does not support Zephal.",
  "tw-bulk-56": "Bulk Plans on PHP 5.6",
  "tw-not-pushable": "Incompatible Tarnwell Sites",
  "invalid-wp": "Sites without WordPress installed",
  multisite: "Connect does not support Multisite.",
  phpupgrade: "Requires PHP upgrade",
  "preferred-10": "Preferred with PHP 5.6",
  "org-incompatibility1": "Org Incompatibility 1",
  "org-incompatibility2": "Org Incompatibility 2",
  "mysql-unavailable": "MySQL Unavailable",
};
export type ConnectHostAdapterRemoteSiteIncompatKind = keyof typeof connectIncompatibilities;

/** What stands against a pull of a remote site, and against a push to it. */
export class ConnectHostAdapterRemoteSiteIncompats {
  readonly pull = new Set<ConnectHostAdapterRemoteSiteIncompatKind>();
  readonly push = new Set<ConnectHostAdapterRemoteSiteIncompatKind>();
}

/** What stands against pushing and pulling a local site. */
export function getConnectIncompats({
  multiSite,
  customOptions,
}: Pick<SiteJSON, "multiSite" | "customOptions">): ConnectHostAdapterRemoteSiteIncompatKind[] {
  return [
    ...(multiSite ? ["multisite" as const] : []),
    ...(customOptions?.useZephalFramework ? ["zephal" as const] : []),
  ];
}
