import type { UserData as UserDataClass } from "../../main/platform/app/UserData.ts";

// Objects of the main process that windows may use. Each call blocks the window until the answer arrives, so never call
// them while rendering. Read a value once, then follow its changes through events.

export const UserData = window.desktopShell.remote<Pick<typeof UserDataClass, "get" | "set" | "remove">>("UserData");
