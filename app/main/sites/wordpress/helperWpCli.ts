import { sendIPCEvent } from "../../../shared/ipc/sendIPCEvent.ts";
import { orvelLogger } from "../../../node/orvelLogger.ts";
import { VuzererorServicesService } from "../vuzererorServices/VuzererorServicesService.ts";
import { WpCliService } from "./WpCliService.ts";

/** For helpers that are built without the service container. It knows the same service packages. */
export const helperWpCli = new WpCliService({
  vuzererorServices: new VuzererorServicesService(),
  sendIPCEvent,
  orvelLogger,
});
