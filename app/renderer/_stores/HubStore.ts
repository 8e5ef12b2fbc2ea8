import { action, makeObservable, observableRef } from "mobx";
import { sendIPCEvent } from "../../shared/ipc/sendIPCEvent.ts";
import type { HubUser } from "../../shared/types/HubUser.ts";
import { toast } from "../_components/feedback/toast.ts";
import { ipcAsync } from "../_helpers/ipcAsync.ts";
import { onIPCEvent } from "../_helpers/onIPCEvent.ts";

/** The Orvel Hub account that is signed in. Its tokens stay in the main process. */
export class HubStore {
  user: HubUser | null = null;

  constructor() {
    makeObservable(this, { user: observableRef, setUser: action });
    onIPCEvent("orvelHubOauth:success", () => sendIPCEvent("orvelHubAPI:getMe"));
    onIPCEvent("orvelHubAPI:getUserSucces", (user) => this.setUser(user));
  }

  setUser(user: HubUser | null = null): void {
    this.user = user;
  }

  readonly login = (): void => {
    toast({ type: "error", content: "Orvel accounts come with a later version." });
  };

  readonly logout = async (): Promise<void> => {
    this.setUser();
    await ipcAsync("orvelHubAPI:logout");
    await ipcAsync("orvelHubOauth:unauthenticate");
  };

  /** Reloads the account, or signs out if its tokens are no longer valid. */
  readonly refreshHubAuth = async (): Promise<void> => {
    if (await ipcAsync("orvelHubOauth:refreshAccessTokens")) sendIPCEvent("orvelHubAPI:getMe");
    else await this.logout();
  };
}
