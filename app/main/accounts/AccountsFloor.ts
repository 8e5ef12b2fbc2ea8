import type { DropboxService } from "./cloudStorage/DropboxService.ts";
import type { GoogleDriveService } from "./cloudStorage/GoogleDriveService.ts";
import type { PlatformFloor } from "../platform/PlatformFloor.ts";
import type { CAPIService } from "./veltrane/CAPIService.ts";
import type { SSHKeyService } from "./veltrane/SSHKeyService.ts";
import type { VelOAuthService } from "./veltrane/VelOAuthService.ts";

/** What services reach by name that know who the user is elsewhere. They know no site of this computer. */
export interface AccountsFloor extends PlatformFloor {
  capi: CAPIService;
  dropbox: DropboxService;
  googleDrive: GoogleDriveService;
  sshKey: SSHKeyService;
  velOAuth: VelOAuthService;
}
