import { action, makeObservable, observableRef } from "mobx";
import { sendIPCEvent } from "../../shared/ipc/sendIPCEvent.ts";
import type { HubUser } from "../../shared/types/HubUser.ts";
import { whenFirstScreenIsShown } from "../_helpers/firstScreen.ts";
import { ipcAsync } from "../_helpers/ipcAsync.ts";
import { onIPCEvent } from "../_helpers/onIPCEvent.ts";
import { pageContext } from "../_helpers/pageContext.ts";
import { updateUserInfo } from "../_helpers/updateUserInfo.ts";
import { whenWorthAnotherTry } from "../_helpers/whenWorthAnotherTry.ts";

/** The Orvel Hub account that is signed in. Its tokens stay in the main process. */
export class HubStore {
  /** In the beginning, who was last signed in. */
  user: HubUser | null = pageContext.hubUser;
  /** While this is true, a profile that was asked for earlier may still arrive. */
  logoutInProgress = false;
  /**
   * Done when nobody is being signed out. Until then, the old tokens can still be read, and new ones would be deleted with
   * them.
   */
  #signedOut = Promise.resolve();

  constructor() {
    makeObservable(this, { user: observableRef, setUser: action });
    onIPCEvent("orvelHubOauth:success", () => sendIPCEvent("orvelHubAPI:getMe"));
    onIPCEvent("orvelHubOauth:signedOut", () => this.#forgetUser());
    onIPCEvent("orvelHubAPI:getUserSucces", (user) => this.#receiveUser(user));
    onIPCEvent("orvelHubAPI:getUserFailed", () => void this.#askAgainLater());
    void whenFirstScreenIsShown.then(this.refreshHubAuth);
  }

  setUser(user: HubUser | null = null): void {
    this.user = user;
  }

  /** Lets the user sign in in the browser. If that fails, the main process tells them why. */
  readonly login = (): void => void this.#signedOut.then(() => sendIPCEvent("orvelHubOauth:authenticate"));

  readonly logout = async (): Promise<void> => {
    const { promise, resolve } = Promise.withResolvers<void>();
    this.#signedOut = promise;
    this.logoutInProgress = true;
    this.setUser();
    try {
      await ipcAsync("orvelHubAPI:logout");
      await ipcAsync("orvelHubOauth:unauthenticate");
      await ipcAsync("workspaceCacheService:flushHubCredentials");
    } finally {
      this.logoutInProgress = false;
      resolve();
    }
  };

  /**
   * Reads the profile anew. If the hub can't be reached, the user stays signed in. If their tokens can't be read, as while
   * the system's key store is locked, they are signed out only until the next start.
   */
  readonly refreshHubAuth = async (): Promise<void> => {
    await this.#signedOut;
    try {
      if (await ipcAsync("orvelHubOauth:refreshAccessTokens")) sendIPCEvent("orvelHubAPI:getMe");
      else if (this.user) this.#forgetUser();
    } catch {
      await this.#askAgainLater();
    }
  };

  #forgetUser(): void {
    this.setUser();
    ipcAsync("workspaceCacheService:flushHubCredentials").catch(reportError);
  }

  #receiveUser(user: HubUser): void {
    if (this.logoutInProgress) return;
    this.setUser(user);
    sendIPCEvent("workspaceCacheService:saveProfiles", [user], "hub");
    updateUserInfo({ hubEmail: user.email });
  }

  /** Who is known can wait until the next start. Others would seem to be signed out. */
  async #askAgainLater(): Promise<void> {
    if (this.user) return;
    await whenWorthAnotherTry();
    await this.refreshHubAuth();
  }
}
