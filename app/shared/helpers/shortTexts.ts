/** Returns the label of an action on several sites, such as "Delete 3 sites". */
export function sitesActionLabel(action: string, numberOfSites: number): string {
  return `${action} ${numberOfSites} ${numberOfSites === 1 ? "site" : "sites"}`;
}

/** Joins the first items and says how many others there are. */
export function truncateList(items: string[], delimiter: string, maxItems: number): string {
  const list = items.slice(0, maxItems).join(delimiter);
  return items.length > maxItems ? `${list}\n\n…and ${items.length - maxItems} others.` : list;
}

export function getInitialsFromWords(words: string[] = []): string {
  return words.map(([initial = ""]) => initial).join("");
}
