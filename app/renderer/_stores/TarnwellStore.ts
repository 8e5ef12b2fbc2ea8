import { makeObservable, observable, observableRef, runInAction } from "mobx";
import { sendIPCEvent } from "../../shared/ipc/sendIPCEvent.ts";
import { processContext } from "../../shared/processContext.ts";
import type { CachedAvatars } from "../../main/accounts/profiles/WorkspaceCacheService.ts";
import type { TarnwellUser } from "../../shared/types/TarnwellRecords.ts";
import { ipcAsync } from "../_helpers/ipcAsync.ts";
import { UserData } from "../_helpers/mainProcess.ts";
import { LatestRequest } from "../_helpers/LatestRequest.ts";
import { onIPCEvent } from "../_helpers/onIPCEvent.ts";
import { updateUserInfo } from "../_helpers/updateUserInfo.ts";
import { whenWorthAnotherTry } from "../_helpers/whenWorthAnotherTry.ts";
import { sanitizeUrl } from "./TarnwellStoreHelpers.ts";

/** The user's account on Tarnwell. */
export class TarnwellStore {
  /** Null also while somebody is signed in whose profile could not be read yet. */
  user: TarnwellUser | null = null;
  /** Whether somebody is signed in. */
  authed = false;
  /** Whether this is only just being found out. */
  isLoading = true;
  readonly #refreshes = new LatestRequest();

  constructor() {
    makeObservable(this, { user: observableRef, authed: observable, isLoading: observable });
    onIPCEvent("refreshTarnAPI", () => void this.refreshTarnAPI());
    void this.refreshTarnAPI();
  }

  readonly refreshTarnAPI = async (): Promise<void> => {
    // Meanwhile, somebody else may sign in.
    const isLatest = this.#refreshes.begin();
    this.#set({ isLoading: !this.authed });
    try {
      const authed = await ipcAsync("tarnwellAPI:getAuthStatus");
      const known = authed ? ((await UserData.get("profiles-user")) as TarnwellUser | undefined) : undefined;
      if (!isLatest()) return;
      this.#set({ authed, user: known ?? null });
      if (!authed) return;
      const user = await preparePictures(await ipcAsync("tarnwellAPI:me"));
      if (!isLatest()) return;
      this.#set({ user });
      sendIPCEvent("workspaceCacheService:saveProfiles", user, "user");
      updateUserInfo({ email: processContext.userInfo?.email || user.email, tarnwellEmail: user.email });
      sendIPCEvent("updateSentryUser");
    } catch {
      // If the platform has ended the sign-in, the main process says so. Until then, it lasts.
      if (isLatest() && !this.user) void whenWorthAnotherTry().then(this.refreshTarnAPI);
    } finally {
      if (isLatest()) this.#set({ isLoading: false });
    }
  };

  /** Signs out. */
  readonly removeUser = (): void => {
    this.#set({ user: null, authed: false });
    sendIPCEvent("tarnwellAPI:flushCredentials");
  };

  #set(changes: Partial<Pick<TarnwellStore, "user" | "authed" | "isLoading">>): void {
    runInAction(() => Object.assign(this, changes));
  }
}

/** Adds the user's picture if it is there. If not, it is fetched for the next time. */
async function preparePictures(user: TarnwellUser): Promise<TarnwellUser> {
  const { large_url = null, medium_url = null, mini_url = null } = user.avatar ?? {};
  const avatar: TarnwellUser["avatar"] = {
    large_url: sanitizeUrl(large_url),
    medium_url: sanitizeUrl(medium_url),
    mini_url: sanitizeUrl(mini_url),
  };
  if (avatar.medium_url) {
    sendIPCEvent("WorkspaceCacheService:saveAvatar", user.username, avatar.medium_url);
    const pictures = (await UserData.get("cached-avatar-images")) as CachedAvatars | undefined;
    const picture = pictures?.[user.username];
    if (picture?.url === avatar.medium_url) avatar.cached_url = picture.data;
  }
  return { ...user, avatar };
}
