import os from "node:os";
import { sendIPCEvent } from "../../shared/ipc/sendIPCEvent.ts";
import { addIpcAsyncListener } from "../_helpers/addIpcAsyncListener.ts";
import { orvelLogger } from "../_helpers/orvelLogger.ts";
import { AppEvent } from "../app/AppEvent.ts";
import { AppStateService } from "../app/AppStateService.ts";
import { ErrorHandlerService } from "../app/ErrorHandlerService.ts";
import { UserData } from "../app/UserData.ts";
import { UserEvent } from "../app/UserEvent.ts";
import { Cache } from "../http/Cache.ts";
import { HttpGateway } from "../http/HttpGateway.ts";
import type { Entries } from "./ServiceContainer.ts";
import type { Services } from "./Services.ts";

/** What start-up brings along. */
export type StartValues = Pick<Services, "desktopShell" | "env">;

/** Add-ons know these names. */
export function createEntries({ desktopShell, env }: StartValues): Entries<Services> {
  return {
    addIpcAsyncListener: { value: addIpcAsyncListener },
    desktopShell: { value: desktopShell },
    env: { value: env },
    orvelLogger: { value: orvelLogger },
    os: { value: os },
    sendIPCEvent: { value: sendIPCEvent },
    tempDir: { value: os.tmpdir() },
    userData: { value: UserData },

    appEvent: { transient: AppEvent },
    appState: { singleton: AppStateService },
    cache: { transient: Cache },
    errorHandler: { singleton: ErrorHandlerService },
    httpGateway: { singleton: HttpGateway },
    userEvent: { transient: UserEvent },
  };
}
