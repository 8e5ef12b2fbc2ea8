import type { DropboxService } from "./cloudStorage/DropboxService.ts";
import type { GoogleDriveService } from "./cloudStorage/GoogleDriveService.ts";
import type { PlatformFloor } from "../platform/PlatformFloor.ts";

/** What services reach by name that know who the user is elsewhere. They know no site of this computer. */
export interface AccountsFloor extends PlatformFloor {
  dropbox: DropboxService;
  googleDrive: GoogleDriveService;
}
