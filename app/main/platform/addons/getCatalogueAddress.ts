import { endpoints } from "../../../shared/constants/endpoints.ts";
import type { PlatformFloor } from "../PlatformFloor.ts";

/** The address of the online catalogue. People who develop add-ons can choose another one. */
export function getCatalogueAddress(userData: Pick<PlatformFloor["userData"], "get">): string {
  const { addonsGraphqlURL } = userData.get<{ addonsGraphqlURL?: unknown }>("addon-api-settings", {});
  return typeof addonsGraphqlURL === "string" && URL.canParse(addonsGraphqlURL)
    ? addonsGraphqlURL
    : endpoints.addonsCatalogue;
}
