import type os from "node:os";
import type { sendIPCEvent } from "../../shared/ipc/sendIPCEvent.ts";
import type { Logger } from "../../shared/logging.ts";
import type { DesktopShell } from "../../shell/shell.ts";
import type { addIpcAsyncListener } from "../_helpers/addIpcAsyncListener.ts";
import type { AppEvent } from "../app/AppEvent.ts";
import type { AppStateService } from "../app/AppStateService.ts";
import type { ErrorHandlerService } from "../app/ErrorHandlerService.ts";
import type { UserData } from "../app/UserData.ts";
import type { UserEvent } from "../app/UserEvent.ts";
import type { Cache } from "../http/Cache.ts";
import type { HttpGateway } from "../http/HttpGateway.ts";
import type { Env } from "../main/env.ts";

/**
 * Everything that services and add-ons can ask for by name. Types only, so that knowing a collaborator never loads its
 * module. A service picks what it uses: `Pick<Services, "orvelLogger" | "userData">`.
 */
export interface Services {
  addIpcAsyncListener: typeof addIpcAsyncListener;
  desktopShell: DesktopShell;
  env: Env;
  orvelLogger: Logger;
  os: typeof os;
  sendIPCEvent: typeof sendIPCEvent;
  tempDir: string;
  userData: typeof UserData;

  appEvent: AppEvent;
  appState: AppStateService;
  cache: Cache;
  errorHandler: ErrorHandlerService;
  httpGateway: HttpGateway;
  userEvent: UserEvent;
}
