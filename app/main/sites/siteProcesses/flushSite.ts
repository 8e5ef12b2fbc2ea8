import type { Site } from "../../../shared/models/Site.ts";
import { processContext } from "../../../shared/processContext.ts";
import { flushDisks } from "../../../node/files/flushDisks.ts";

type StoredSite = Pick<Site, "longPath">;

/** A folder on each disk that has something of the site: its files and its databases may be on two. */
export const listDisks = ({ longPath }: StoredSite) => [longPath, processContext.shellPaths!.userDataPath];

/** Done when a power failure takes nothing more from the site. */
export async function flushSite(site: StoredSite): Promise<void> {
  await flushDisks(listDisks(site));
}
