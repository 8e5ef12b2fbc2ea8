import { orvelLogger } from "../../node/orvelLogger.ts";
import type { Services } from "./Services.ts";

type RecoveringService = {
  [Name in keyof Services]: Services[Name] extends { recover(): Promise<void> } ? Name : never;
}[keyof Services];

/** Add-ons and the command line can start sites before there is a window. */
type Moment = "beforeSitesStart" | "afterFirstWindow";

/**
 * The order in which the services end or undo what the end of an earlier run has cut short. The compiler reports a service
 * that is missing here.
 */
const recoveries: Record<RecoveringService, Moment> = {
  // Add-ons are loaded right after this.
  addonInstaller: "beforeSitesStart",
  // These take their turns in the sites' queues, so each site is whole again before something is removed from it.
  siteProvisioner: "beforeSitesStart",
  siteChanges: "beforeSitesStart",
  liveLinksMuPlugin: "beforeSitesStart",
  exportSite: "beforeSitesStart",
  backupService: "beforeSitesStart",
  // The first window asks for what this finds.
  connectHistory: "beforeSitesStart",
  // These may ask people for a password, or wait for a platform.
  deleteSite: "afterFirstWindow",
  unfinishedSites: "afterFirstWindow",
  velPull: "afterFirstWindow",
  velPush: "afterFirstWindow",
  capiPolling: "afterFirstWindow",
};

const logger = orvelLogger.child({ thread: "main", class: "recover" });

/** Begins all recoveries of this moment. Nobody waits for them, and one that fails stops no other. */
export function recover(services: Pick<Services, RecoveringService>, moment: Moment): void {
  const recoverOne = async (name: RecoveringService) => {
    try {
      await services[name].recover();
    } catch (error) {
      logger.error(`The service ${name} could not clear up what an earlier run has left.`, { error });
    }
  };
  for (const name of Object.keys(recoveries) as RecoveringService[]) {
    if (recoveries[name] === moment) void recoverOne(name);
  }
}
