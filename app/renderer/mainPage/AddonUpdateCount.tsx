import { useQuery } from "@apollo/client/react";
import { use } from "react";
import { computeAvailableAddonUpdateCount } from "../_actions/addonUpdates.ts";
import { NotificationCount } from "../_page/NotificationCount.tsx";
import { AddonsContext } from "../_stores/AddonsContext.ts";
import { addonServiceClient } from "../marketplace/addonServiceClient.ts";
import { ADDONS_QUERY } from "../marketplace/queries.ts";

/** The number of installed add-ons with an update. Shows nothing until the catalogue has answered. */
export function AddonUpdateCount() {
  const { visibleAddons } = use(AddonsContext);
  // Services that sites run on are add-ons too, but they are not in the catalogue.
  const isAnyListed = visibleAddons.some(({ slug }) => slug);
  const { data } = useQuery(ADDONS_QUERY, { client: addonServiceClient, skip: !isAnyListed });
  const count = (data && computeAvailableAddonUpdateCount(visibleAddons, data.addons)) ?? 0;
  return count > 0 && <NotificationCount notificationCount={count > 9 ? "9+" : count} />;
}
