// What add-ons get as `@gettarnwell/orvel/main`: the application's own objects, not copies.
export { addIpcAsyncListener } from "../main/_helpers/addIpcAsyncListener.ts";
export { execFilePromise } from "../main/_helpers/commands/execPromise.ts";
export { replaceInFileAsync } from "../main/_helpers/files/replaceInFile.ts";
export { childProcessMessagePromiseFactory } from "../main/_helpers/workers/childProcessMessagePromiseFactory.ts";
export { workerFork } from "../main/_helpers/workers/workerFork.ts";
export { UserData } from "../main/app/UserData.ts";
export { getServiceContainer } from "../main/serviceContainer/getServiceContainer.ts";
export { ProfileTypes } from "../shared/constants/profileTypes.ts";
export { VuzererorServicePlatform } from "../shared/constants/servicePlatforms.ts";
export { VelEnvironmentEnum } from "../shared/constants/velEnvironments.ts";
export { formatHomePath } from "../shared/helpers/formatHomePath.ts";
export { formatSiteNicename } from "../shared/helpers/formatSiteNicename.ts";
export { HooksMain } from "../shared/hooks/HooksMain.ts";
export { sendIPCEvent } from "../shared/ipc/sendIPCEvent.ts";
