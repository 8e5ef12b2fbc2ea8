import { endpoints } from "../../../shared/constants/endpoints.ts";
import type { SettingsStore } from "../../../shared/constants/settings.ts";
import { testServices } from "../../../shared/constants/testServices.ts";

/** Developers can choose another hub. Throws if that is none of the maker's, since it would get the user's tokens. */
export function getHubAddress(store: SettingsStore): string {
  const { baseUrl = endpoints.hub } = store.get<{ baseUrl?: string }>("hub-api-settings", {});
  if ([endpoints.hub, testServices.hub].includes(baseUrl)) return baseUrl;
  throw new Error(`${baseUrl} is not a whitelisted Orvel Hub URL.`);
}
