import type { PlatformFloor } from "../platform/PlatformFloor.ts";

/** What services reach by name that know who the user is elsewhere. They know no site of this computer. */
export type AccountsFloor = PlatformFloor;
