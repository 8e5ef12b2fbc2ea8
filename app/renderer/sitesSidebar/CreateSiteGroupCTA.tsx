import { observer } from "mobx-react-lite";
import { useEffect, useSyncExternalStore } from "react";
import { SHOW_CREATE_SITE_GROUP_CTA } from "../../shared/constants/migrations.ts";
import { ORVELWP_LINKS } from "../../shared/constants/links.ts";
import { Button } from "../_components/buttons/Button.tsx";
import { Close } from "../_components/buttons/Close.tsx";
import { TextButtonExternal } from "../_components/buttons/TextButtonExternal.tsx";
import { InvertedTheme } from "../_components/text/InvertedTheme.tsx";
import { $sidebar } from "../_stores/firstStores.ts";
import { Notice } from "./Notice.ts";
import styles from "./siteGroupNotices.module.css";
import { triggerCreateSiteGroup } from "../_siteMenus/triggerCreateSiteGroup.ts";

const notice = new Notice(SHOW_CREATE_SITE_GROUP_CTA);

/** Announces groups to users who have several sites and no groups yet. */
export const CreateSiteGroupCTA = observer(function CreateSiteGroupCTA() {
  const groupCount = $sidebar.siteGroups.length;
  const siteCount = $sidebar.sites.length;
  const show = useSyncExternalStore(notice.subscribe, notice.getShow);

  useEffect(() => {
    if (groupCount > 1) notice.dismiss();
    else if (siteCount > 1 && show === null) notice.open();
  }, [groupCount, siteCount, show]);

  return (
    <div className={styles.fold} data-open={show === true}>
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
});
