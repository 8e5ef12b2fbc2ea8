import type { UserData as UserDataClass } from "../../main/platform/app/UserData.ts";

// The objects of the main process that windows may use. Each call blocks the window until it is answered, so none
// belongs in a render: read once, and follow what changes by its events.

export const UserData = window.desktopShell.remote<Pick<typeof UserDataClass, "get" | "set" | "remove">>("UserData");
