/** What add-ons get as `@gettarnwell/orvel/main`: the application's own objects, not copies. */
export { addIpcAsyncListener } from "../main/_helpers/addIpcAsyncListener.ts";
export { UserData } from "../main/app/UserData.ts";
export { getServiceContainer } from "../main/serviceContainer/getServiceContainer.ts";
export { ProfileTypes } from "../shared/constants/profileTypes.ts";
export { VelEnvironmentEnum } from "../shared/constants/velEnvironments.ts";
export { HooksMain } from "../shared/hooks/HooksMain.ts";
export { sendIPCEvent } from "../shared/ipc/sendIPCEvent.ts";
