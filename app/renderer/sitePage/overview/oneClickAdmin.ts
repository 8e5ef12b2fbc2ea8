import { ObservableSet, runInAction } from "mobx";
import { ANALYTICS_LOCATION } from "../../../shared/analytics/analyticsLocation.ts";
import { Site } from "../../../shared/models/Site.ts";
import { handleStartSite } from "../../_actions/handleStartSite.ts";
import { oncePerSite } from "../../_actions/oncePerSite.ts";
import { toast } from "../../_components/feedback/toast.ts";
import { UpdateOneClickAdminForSiteDocument } from "../../_graphql/operations.ts";
import { orvelClient } from "../../_graphql/orvelClient.ts";
import { ipcAsync } from "../../_helpers/ipcAsync.ts";

export interface Administrator {
  ID: number;
  display_name: string;
}

/** Sites that have no administrator yet, but get one. That takes seconds, in which people go on to other pages. */
const turningOn = new ObservableSet<string>();

export const isTurningOn = (siteId: string): boolean => turningOn.has(siteId);

export const listAdministrators = oncePerSite(async (id: string) => {
  const output = await ipcAsync("wpCli:run", { id }, ["user", "list", "--role=administrator", "--format=json"]);
  return JSON.parse(output ?? "[]") as Administrator[];
});

export async function chooseAdministrator(siteId: string, user: Administrator | undefined): Promise<void> {
  const sitePartial = { oneClickAdminID: user?.ID ?? null, oneClickAdminDisplayName: user?.display_name ?? null };
  await orvelClient.mutate({ mutation: UpdateOneClickAdminForSiteDocument, variables: { siteId, sitePartial } });
}

/** Chooses the first administrator, for which the site has to run. */
export async function turnOn(id: string): Promise<void> {
  const isRunning = async () => (await ipcAsync("getSiteStatus", { id })) === "running";
  runInAction(() => turningOn.add(id));
  try {
    if (!(await isRunning())) await handleStartSite({ id }, ANALYTICS_LOCATION.OVERVIEW);
    // After a failure, the main process has already told the user why.
    if (!(await isRunning())) return;
    const [first] = (await listAdministrators(id).catch(reportError)) ?? [];
    // It may have been turned off meanwhile.
    if (!turningOn.has(id)) return;
    if (!first) {
      const { name } = new Site({ id });
      toast({ type: "error", content: `No administrator of ${name} was found. Is WordPress installed there?` });
      return;
    }
    await chooseAdministrator(id, first);
  } finally {
    runInAction(() => turningOn.delete(id));
  }
}

export async function turnOff(id: string): Promise<void> {
  runInAction(() => turningOn.delete(id));
  await chooseAdministrator(id, undefined);
}
