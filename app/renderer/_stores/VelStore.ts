import { action, makeObservable, observable, runInAction } from "mobx";
import type { HostingRecord } from "../../shared/hostingApi/records.ts";
import type {
  AwaitedInstall,
  CreatedInstall,
  HostingRefusal,
  IUserInfo,
  NewInstallRequest,
} from "../../shared/ipc/hostingMessages.ts";
import { sendIPCEvent } from "../../shared/ipc/sendIPCEvent.ts";
import { processContext } from "../../shared/processContext.ts";
import { ipcAsync } from "../_helpers/ipcAsync.ts";
import { LatestRequest } from "../_helpers/LatestRequest.ts";
import { onIPCEvent } from "../_helpers/onIPCEvent.ts";
import { updateUserInfo } from "../_helpers/updateUserInfo.ts";
import { whenWorthAnotherTry } from "../_helpers/whenWorthAnotherTry.ts";

const pollIntervalMs = 10_000;

/** The user's account on Veltrane. */
export class VelStore {
  /** Missing also while somebody is signed in, but the platform could not be asked yet who that is. */
  userId: string | undefined;
  email: string | undefined;
  /** Whether somebody is signed in. */
  authed = false;
  /** Whether this is only just being found out. */
  isLoading = true;
  readonly #changes = new LatestRequest();

  constructor() {
    makeObservable(this, {
      userId: observable,
      email: observable,
      authed: observable,
      isLoading: observable,
      setAuthenticationStatus: action,
    });
    onIPCEvent("velOauth:success", () => void this.initAuthStatus());
    onIPCEvent("velOauth:signedOut", () => this.setAuthenticationStatus());
    void this.initAuthStatus();
  }

  readonly initAuthStatus = async (): Promise<void> => {
    // Meanwhile, the user may sign out.
    const isLatest = this.#changes.begin();
    runInAction(() => (this.isLoading = !this.authed));
    const info = await ipcAsync("capi:getUserInfo").catch(() => null);
    if (isLatest()) this.setAuthenticationStatus(info);
  };

  /** Null says that the platform could not be asked: the user is signed in all the same. */
  setAuthenticationStatus(info?: IUserInfo | { error: string } | null): void {
    this.#changes.begin();
    const { userId, velEmail }: Partial<IUserInfo> = info && "userId" in info ? info : {};
    this.userId = userId;
    this.email = velEmail;
    this.authed = info === null || userId !== undefined;
    this.isLoading = false;
    if (info === null) void whenWorthAnotherTry().then(this.initAuthStatus);
    if (!velEmail) return;
    const { email, tarnwellEmail } = processContext.userInfo ?? {};
    updateUserInfo({ email: email || tarnwellEmail || velEmail, velEmail });
    sendIPCEvent("updateSentryUser");
  }

  /** Signs out. Also takes the application's key away from the account. */
  readonly removeUser = async (): Promise<void> => {
    await ipcAsync("capi:removeVelSSHKey");
    await ipcAsync("velOauth:unauthenticate");
    this.setAuthenticationStatus();
  };

  createSite(site: HostingRecord<"CreateSiteRequest">): Promise<HostingRecord<"Site"> | HostingRefusal> {
    return ipcAsync("capi:createSite", site);
  }

  deleteSite(siteId: string): Promise<HostingRefusal | void> {
    return ipcAsync("capi:deleteSite", siteId);
  }

  createInstall(
    install: HostingRecord<"CreateInstallRequest">,
  ): Promise<HostingRecord<"Installation"> | HostingRefusal> {
    return ipcAsync("capi:createInstall", install);
  }

  /** Answers as soon as both are created or refused. Then the main process pushes the local site by itself. */
  createSiteAndInstall(request: NewInstallRequest): Promise<CreatedInstall> {
    return ipcAsync("capi:createAndPush", request);
  }

  /** For add-ons that have created an install themselves: pushes the local site as soon as it can be used. */
  pollCapiInstall(install: AwaitedInstall): void {
    ipcAsync("capi:pollInstall", install, pollIntervalMs).catch(reportError);
  }
}
