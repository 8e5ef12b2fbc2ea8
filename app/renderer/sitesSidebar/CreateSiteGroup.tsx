import { observer } from "mobx-react-lite";
import { useEffect, useState } from "react";
import { Divider } from "../_components/text/Divider.tsx";
import { Text } from "../_components/text/Text.tsx";
import type { ListedSite } from "../_graphql/answers.ts";
import { getSiteStatusClass } from "../_helpers/getSiteStatusClass.ts";
import { $sidebar } from "../_stores/firstStores.ts";
import styles from "./CreateSiteGroup.module.css";
import { SaveInput } from "./SaveInput.tsx";
import { SiteLight } from "./SiteLamp.tsx";
import rowStyles from "./SiteListSite.module.css";
import type { SelectionProps } from "./SitesSidebar.tsx";
import { sortGroup } from "./sortSites.ts";
import { withActions } from "./withActions.ts";

interface CreateSiteGroupProps extends Pick<SelectionProps, "selectSite"> {
  sites: readonly ListedSite[];
}

/** Asks for the name of a new group. Opens when someone calls `triggerCreateSiteGroup`. */
export const CreateSiteGroup = observer(function CreateSiteGroup({ sites, selectSite }: CreateSiteGroupProps) {
  const [siteIds, setSiteIds] = useState<readonly string[] | null>(null);

  useEffect(() => {
    const open = ({ detail }: WindowEventMap["createSiteGroup"]) => setSiteIds(detail.siteIds);
    window.addEventListener("createSiteGroup", open);
    return () => window.removeEventListener("createSiteGroup", open);
  }, []);

  // The sidebar expands for it. Before that, the field could not take the focus.
  if (!siteIds || $sidebar.sidebarCollapsed) return null;
  const create = async (name: string) => {
    await withActions(({ createSiteGroup }) => createSiteGroup(name, siteIds));
    if (siteIds.length > 1) selectSite(siteIds[0]!, true, true);
    setSiteIds(null);
  };
  const members = sortGroup(
    sites.filter(({ id }) => siteIds.includes(id)),
    $sidebar.sortSitesByLastStarted,
  );
  return (
    <div className={styles.newGroup}>
      <SaveInput aria-label="Name of the new group" autofocus onSave={create} onClose={() => setSiteIds(null)} />
      {members.length > 0 && (
        <ul className={styles.members}>
          {members.map(({ id, name, status }) => (
            <li key={id} className={rowStyles.row} data-status={getSiteStatusClass(status)}>
              <span className={rowStyles.lamp}>
                <SiteLight status={status} />
              </span>
              <Text tag="span" ellipsis>
                {name}
              </Text>
            </li>
          ))}
        </ul>
      )}
      <Divider />
    </div>
  );
});
