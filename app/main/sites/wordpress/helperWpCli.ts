import { orvelLogger } from "../../../node/orvelLogger.ts";
import type { SitesFloor } from "../SitesFloor.ts";
import { VuzererorServicesService } from "../servicePackages/VuzererorServicesService.ts";
import { WpCliService } from "./WpCliService.ts";

/** For helpers that are built without the service container. It knows the same service packages. */
export const helperWpCli: Omit<WpCliService, "coreUpdate" | "listen"> = new WpCliService({
  vuzererorServices: new VuzererorServicesService(),
  orvelLogger,
} as SitesFloor);
