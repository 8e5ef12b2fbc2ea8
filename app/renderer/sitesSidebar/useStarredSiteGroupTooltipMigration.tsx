/*
 * Supplies the tooltip that explains the starred group, and nothing for other groups. Whether it
 * shows is kept in a `Notice` outside React, to which the hook subscribes. The close button and a
 * window event both call the same `dismiss`, after which the subscription is what makes the header
 * render without the tooltip.
 */
import { useEffect, useSyncExternalStore, type ComponentProps } from "react";
import { ORVELWP_LINKS } from "../../shared/constants/links.ts";
import { SHOW_STARRED_SITE_GROUP_TOOLTIP } from "../../shared/constants/migrations.ts";
import { Close } from "../_components/buttons/Close.tsx";
import { TextButtonExternal } from "../_components/buttons/TextButtonExternal.tsx";
import type { Tooltip } from "../_components/feedback/Tooltip.tsx";
import type { SiteGroup } from "../_graphql/answers.ts";
import { Notice } from "./Notice.ts";
import styles from "./siteGroupNotices.module.css";

/**
 * Makes the custom event's name known to TypeScript, so that `addEventListener` accepts it with
 * its type.
 */
declare global {
  interface WindowEventMap {
    dismissTooltipMigration: CustomEvent;
  }
}

/**
 * Created once for the module, so all groups' headers share it.
 */
const notice = new Notice(SHOW_STARRED_SITE_GROUP_TOOLTIP);

/** Tells users of earlier versions once where their starred sites are. Returns the props of the header's tooltip. */
export function useStarredSiteGroupTooltipMigration({ id }: Pick<SiteGroup, "id">): {
  containerProps: ComponentProps<typeof Tooltip> | undefined;
} {
  const isStarred = id === "starred";
  // `subscribe`, `getShow` and `dismiss` are passed on without their object, so they must work
  // without a caller's `this`. The hook runs for every group, since hooks may not come after a
  // conditional return.
  const show = useSyncExternalStore(notice.subscribe, notice.getShow);

  useEffect(() => {
    if (!isStarred) return;
    // Only the starred group listens. Removal works because `notice.dismiss` is the same function
    // both times.
    window.addEventListener("dismissTooltipMigration", notice.dismiss);
    return () => window.removeEventListener("dismissTooltipMigration", notice.dismiss);
  }, [isStarred]);

  if (!isStarred || !show) return { containerProps: undefined };
  // Clicks are stopped at the tooltip's root, so they don't reach the click handlers of the
  // elements around it in React's tree.
  const content = (
    <div id="tooltipMigration" className={styles.tooltip} onClick={(event) => event.stopPropagation()}>
      <header className={styles.cardHeader}>
        <strong>
          We've moved your
          <br />
          Starred sites into a group
        </strong>
        <Close aria-label="Dismiss message" onClick={notice.dismiss} />
      </header>
      <p>Orvel now has the ability to create groups of sites to help keep you organized.</p>
      <TextButtonExternal inline href={ORVELWP_LINKS.SITE_GROUPS}>
        Learn more
      </TextButtonExternal>
    </div>
  );
  return { containerProps: { content, alwaysShown: true, inverted: true, position: "right-start", offset: [-25, 50] } };
}
