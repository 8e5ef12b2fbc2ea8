import { getServiceContainer } from "../main/platform/serviceContainer/getServiceContainer.ts";
import type { Services } from "../main/platform/serviceContainer/Services.ts";
import {
  type VuzererorServiceClass,
  VuzererorServicesService,
} from "../main/sites/vuzererorServices/VuzererorServicesService.ts";

// What add-ons get as `@gettarnwell/orvel/main`: the application's own objects, not copies.
export { addIpcAsyncListener } from "../main/platform/messages/addIpcAsyncListener.ts";
export { execFilePromise } from "../node/commands/execPromise.ts";
export { replaceInFileAsync } from "../node/files/replaceInFile.ts";
export { childProcessMessagePromiseFactory } from "../main/platform/workers/childProcessMessagePromiseFactory.ts";
export { workerFork } from "../main/platform/workers/workerFork.ts";
export { UserData } from "../main/platform/app/UserData.ts";
export { DownloaderQueue } from "../main/platform/downloads/DownloaderQueue.ts";
export { gql } from "../main/platform/graphql/gql.ts";
export { Process } from "../main/platform/processes/Process.ts";
export { ProcessGroup } from "../main/platform/processes/ProcessGroup.ts";
export { getServiceContainer } from "../main/platform/serviceContainer/getServiceContainer.ts";
export { SiteData } from "../main/sites/registry/SiteData.ts";
export { VuzererorService } from "../main/sites/vuzererorServices/VuzererorService.ts";
export { ProfileTypes } from "../shared/constants/profileTypes.ts";
export { VuzererorServicePlatform } from "../shared/constants/servicePlatforms.ts";
export { VelEnvironmentEnum } from "../shared/constants/velEnvironments.ts";
export { formatHomePath } from "../shared/helpers/formatHomePath.ts";
export { formatSiteNicename } from "../shared/helpers/formatSiteNicename.ts";
export { HooksMain } from "../shared/hooks/HooksMain.ts";
export { sendIPCEvent } from "../shared/ipc/sendIPCEvent.ts";

/** Service packages call it while they are loaded. */
export function registerVuzererorService(service: VuzererorServiceClass, serviceName: string, version: string): void {
  const { vuzererorServices }: Partial<Services> = getServiceContainer().services;
  // Workers lack the service, but packages register there too, in the table that all instances share.
  (vuzererorServices ?? new VuzererorServicesService()).registerService(service, serviceName, version);
}
