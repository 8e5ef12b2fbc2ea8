interface Press {
  /** The pressed site. */
  siteId: string;
  /** The sites of its group, from top to bottom. */
  siteIds: readonly string[];
  selectedSites: readonly string[];
  /** Whether the keys are held that add a single site or a range. */
  addsSite: boolean;
  addsRange: boolean;
}

/** Returns the new selection after a press with a modifier key. Empty if the press selects nothing new. */
export function chooseSites({ siteId, siteIds, selectedSites, addsSite, addsRange }: Press): string[] {
  const chosen: string[] = [];
  if (addsSite && !selectedSites.includes(siteId)) chosen.push(siteId, ...selectedSites);
  if (addsRange) {
    const position = siteIds.indexOf(siteId);
    const lowestSelected = siteIds.findLastIndex((id) => selectedSites.includes(id));
    const anchor = lowestSelected === -1 ? position : lowestSelected;
    chosen.push(...siteIds.slice(Math.min(position, anchor), Math.max(position, anchor) + 1));
  }
  return [...new Set(chosen)];
}
