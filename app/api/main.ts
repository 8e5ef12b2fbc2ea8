import { getServiceContainer as getAnyContainer } from "../main/platform/serviceContainer/getServiceContainer.ts";
import type { ServiceContainer } from "../main/platform/serviceContainer/ServiceContainer.ts";
import type { Services } from "../main/start/Services.ts";
import {
  type VuzererorServiceClass,
  VuzererorServicesService,
} from "../main/sites/servicePackages/VuzererorServicesService.ts";

// What add-ons import from `@gettarnwell/orvel/main`. These are the application's own objects, not copies.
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
export { SiteData } from "../main/sites/registry/SiteData.ts";
export { VuzererorService } from "../main/sites/servicePackages/VuzererorService.ts";
export { ProfileTypes } from "../shared/constants/profileTypes.ts";
export { VuzererorServicePlatform } from "../shared/constants/servicePlatforms.ts";
export { VelEnvironmentEnum } from "../shared/constants/velEnvironments.ts";
export { formatHomePath } from "../shared/helpers/formatHomePath.ts";
export { formatSiteNicename } from "../shared/helpers/formatSiteNicename.ts";
export { hostingApi } from "../shared/hostingApi/hostingApi.ts";
export { HooksMain } from "../shared/hooks/HooksMain.ts";
export { sendIPCEvent } from "../shared/ipc/sendIPCEvent.ts";

/** Add-ons reach all services. */
export const getServiceContainer: () => ServiceContainer<Services> = getAnyContainer<Services>;

/** Service packages call this function while they load. */
export function registerVuzererorService(service: VuzererorServiceClass, serviceName: string, version: string): void {
  const { vuzererorServices }: Partial<Services> = getServiceContainer().services;
  // Workers don't have this service. But packages register there too, and all instances share one table.
  (vuzererorServices ?? new VuzererorServicesService()).registerService(service, serviceName, version);
}
