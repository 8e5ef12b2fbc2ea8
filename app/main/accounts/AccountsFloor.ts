import type { DropboxService } from "./cloudStorage/DropboxService.ts";
import type { GoogleDriveService } from "./cloudStorage/GoogleDriveService.ts";
import type { OrvelHubApiService } from "./hub/OrvelHubApiService.ts";
import type { OrvelHubClient } from "./hub/OrvelHubClient.ts";
import type { OrvelHubOAuthService } from "./hub/OrvelHubOAuthService.ts";
import type { WorkspaceCacheService } from "./profiles/WorkspaceCacheService.ts";
import type { PlatformFloor } from "../platform/PlatformFloor.ts";
import type { TarnwellAPI } from "./tarnwell/TarnwellAPI.ts";
import type { CAPIService } from "./veltrane/CAPIService.ts";
import type { SSHKeyService } from "./veltrane/SSHKeyService.ts";
import type { VelOAuthService } from "./veltrane/VelOAuthService.ts";

/** What services reach by name that know who the user is elsewhere. They know no site of this computer. */
export interface AccountsFloor extends PlatformFloor {
  capi: CAPIService;
  dropbox: DropboxService;
  googleDrive: GoogleDriveService;
  orvelHubAPI: OrvelHubApiService;
  orvelHubClient: OrvelHubClient;
  orvelHubOAuth: OrvelHubOAuthService;
  sshKey: SSHKeyService;
  tarnwellAPI: TarnwellAPI;
  velOAuth: VelOAuthService;
  workspaceCache: WorkspaceCacheService;
}
