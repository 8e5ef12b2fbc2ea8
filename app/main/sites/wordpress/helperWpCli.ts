import { orvelLogger } from "../../../node/orvelLogger.ts";
import type { Services } from "../../platform/serviceContainer/Services.ts";
import { VuzererorServicesService } from "../servicePackages/VuzererorServicesService.ts";
import { WpCliService } from "./WpCliService.ts";

/** For helpers that are built without the service container. It knows the same service packages. */
export const helperWpCli: Omit<WpCliService, "coreUpdate" | "listen"> = new WpCliService({
  vuzererorServices: new VuzererorServicesService(),
  orvelLogger,
} as Services);
