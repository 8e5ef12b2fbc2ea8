import { useState, type MouseEvent } from "react";
import type { ListedSite } from "../_graphql/answers.ts";
import type { SiteMenuItem } from "../_siteMenus/SiteMenuItem.ts";
import { chooseSites } from "./chooseSites.ts";
import { useLatest } from "../_hooks/useLatest.ts";
import type { SelectionProps } from "./SitesSidebar.tsx";
import { withActions } from "./withActions.ts";

export interface RowGestures {
  /** Call this when a mouse button goes down. Returns the sites that this selects, for a drag that may follow. */
  press: (siteId: string, event: MouseEvent) => readonly string[];
  click: (siteId: string, event: MouseEvent) => void;
  createMenu: (site: ListedSite) => Promise<SiteMenuItem[]>;
}

/** Whether the key is held that adds a single site to the selection, or takes it out. */
function addsSite({ ctrlKey, metaKey }: MouseEvent): boolean {
  return ctrlKey || (metaKey && process.platform === "darwin");
}

/**
 * What the rows of a group do when they are clicked. The returned object never changes, so that a row doesn't render
 * again because others have moved or were selected.
 */
export function useRowGestures(options: SelectionProps & { siteIds: readonly string[] }): RowGestures {
  const latest = useLatest(options);
  const [gestures] = useState(() => {
    /** Presses with a modifier key select at once. The click that ends such a press must not select again. */
    let isDone = false;

    const press: RowGestures["press"] = (siteId, event) => {
      isDone = false;
      if (event.button !== 0) return [];
      const { siteIds, selectedSites, selectSites } = latest.current;
      const chosen = chooseSites({
        siteId,
        siteIds,
        selectedSites,
        addsSite: addsSite(event),
        addsRange: event.shiftKey,
      });
      if (chosen.length === 0) return chosen;
      isDone = true;
      selectSites(chosen);
      return chosen;
    };

    const click: RowGestures["click"] = (siteId, event) => {
      event.preventDefault();
      // The Enter key clicks a link without pressing a button first.
      if (event.detail === 0) press(siteId, event);
      if (isDone) return;
      const { selectSite, unselectSite } = latest.current;
      if (addsSite(event)) unselectSite(siteId);
      else selectSite(siteId, true, true);
    };

    const createMenu: RowGestures["createMenu"] = (site) =>
      withActions(({ createSiteMenu }) => createSiteMenu(site, latest.current));
    return { press, click, createMenu };
  });
  return gestures;
}
