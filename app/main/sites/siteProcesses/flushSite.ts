import type { Site } from "../../../shared/models/Site.ts";
import { processContext } from "../../../shared/processContext.ts";
import { flushDisks } from "../../../node/files/flushDisks.ts";

/** Done when a power failure takes nothing more from the site: its folder and its databases may be on two disks. */
export async function flushSite({ longPath }: Pick<Site, "longPath">): Promise<void> {
  await flushDisks([longPath, processContext.shellPaths!.userDataPath]);
}
