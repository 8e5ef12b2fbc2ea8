import type { PlatformFloor } from "../platform/PlatformFloor.ts";
import type { CAPIService } from "./veltrane/CAPIService.ts";
import type { SSHKeyService } from "./veltrane/SSHKeyService.ts";
import type { VelOAuthService } from "./veltrane/VelOAuthService.ts";

/** What services reach by name that know who the user is elsewhere. They know no site of this computer. */
export interface AccountsFloor extends PlatformFloor {
  capi: CAPIService;
  sshKey: SSHKeyService;
  velOAuth: VelOAuthService;
}
