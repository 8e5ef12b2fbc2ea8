import { sendIPCEvent } from "../../shared/ipc/sendIPCEvent.ts";
import { processContext, type UserInfo } from "../../shared/processContext.ts";

/** Keeps in mind who the user is, here and in the main process. */
export function updateUserInfo(changes: UserInfo): void {
  const userInfo = { ...processContext.userInfo, ...changes };
  processContext.userInfo = userInfo;
  sendIPCEvent("updateProcessUserInfo", userInfo);
}
