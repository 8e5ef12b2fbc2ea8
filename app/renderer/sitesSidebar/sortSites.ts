import type { ListedSite } from "../_graphql/answers.ts";

/** Ignores upper and lower case. */
export function sortSitesAlphanumericallySortFn(a: Pick<ListedSite, "name">, b: Pick<ListedSite, "name">): number {
  if (!a.name || !b.name) return 0;
  const [one, other] = [a.name.toUpperCase(), b.name.toUpperCase()];
  return one === other ? 0 : one < other ? -1 : 1;
}

type StartedSite = Pick<ListedSite, "siteLastStartedTimestamp">;

/** The site that was started last comes first. */
export function sortSitesByLastStartedSortFn(a: StartedSite, b: StartedSite): number {
  return (b.siteLastStartedTimestamp ?? 1) - (a.siteLastStartedTimestamp ?? 1);
}

/** Returns the sites in the order in which a group shows them. Running ones come first. */
export function sortGroup(sites: readonly ListedSite[], byLastStarted: boolean): ListedSite[] {
  const sorted = sites.toSorted(byLastStarted ? sortSitesByLastStartedSortFn : sortSitesAlphanumericallySortFn);
  const isRunning = ({ status }: ListedSite) => status === "running";
  return [...sorted.filter(isRunning), ...sorted.filter((site) => !isRunning(site))];
}
