/*
 * Chooses between the usual Tarnwell endpoint and a host from the settings.
 */
import { endpoints } from "../../../shared/constants/endpoints.ts";
import type { SettingsStore } from "../../../shared/constants/settings.ts";
import { isHostName } from "../../../shared/helpers/isHostName.ts";

/** Developers can choose another host. */
export function getTarnwellAddress(store: SettingsStore): string {
  const { domain } = store.get<{ domain?: string }>("tarnwell-api-settings", {});
  if (!domain) return endpoints.olderHosting;
  // The setting is a bare name, to which the scheme is added below. Anything else throws instead
  // of falling back to the usual endpoint.
  if (!isHostName(domain)) throw new Error(`"${domain}" is not the name of a host.`);
  return `https://${domain}`;
}
