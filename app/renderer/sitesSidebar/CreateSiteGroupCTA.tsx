import { useEffect, useSyncExternalStore } from "react";
import { SHOW_CREATE_SITE_GROUP_CTA } from "../../shared/constants/migrations.ts";
import { ORVELWP_LINKS } from "../../shared/constants/links.ts";
import { Button } from "../_components/buttons/Button.tsx";
import { Close } from "../_components/buttons/Close.tsx";
import { TextButtonExternal } from "../_components/buttons/TextButtonExternal.tsx";
import { InvertedTheme } from "../_components/text/InvertedTheme.tsx";
import { useSiteGroupsQuery, useSiteListSitesQuery } from "../_graphql/operations.ts";
import { Notice } from "./Notice.ts";
import styles from "./siteGroupNotices.module.css";
import { triggerCreateSiteGroup } from "../_siteMenus/triggerCreateSiteGroup.ts";

const notice = new Notice(SHOW_CREATE_SITE_GROUP_CTA);

/** Announces groups to users who have several sites and no groups yet. */
export function CreateSiteGroupCTA() {
  const groupCount = useSiteGroupsQuery().data?.siteGroups.length;
  const siteCount = useSiteListSitesQuery().data?.sites.length;
  const show = useSyncExternalStore(notice.subscribe, notice.getShow);

  useEffect(() => {
    if (groupCount && groupCount > 1) notice.dismiss();
    else if (siteCount && siteCount > 1 && show === null) notice.open();
  }, [groupCount, siteCount, show]);

  const isOpen = show === true && groupCount !== undefined && siteCount !== undefined;
  return (
    <div className={styles.fold} data-open={isOpen}>
      <div>
        <InvertedTheme>
          <section className={styles.card}>
            <header className={styles.cardHeader}>
              <strong>Site Groups are here!</strong>
              <Close aria-label="Dismiss message" onClick={notice.dismiss} />
            </header>
            <p>
              You can now create groups to organize your sites!&nbsp;
              <TextButtonExternal inline href={ORVELWP_LINKS.SITE_GROUPS}>
                Learn more
              </TextButtonExternal>
            </p>
            <Button onClick={() => triggerCreateSiteGroup()}>Create a site group</Button>
          </section>
        </InvertedTheme>
      </div>
    </div>
  );
}
