/*
 * Keeps account data in the user data and gives it back at once, without asking a service.
 * Requests arrive as messages once `listen` has subscribed to them. Profiles have a record for
 * each type, while pictures share one record under the names of their users. A picture is
 * downloaded, turned into a data URL and stored with its address, and a lookup must name the same
 * address to get it back.
 */
import type { ProfileType } from "../../../shared/constants/profileTypes.ts";
import { isWebAddress } from "../../../shared/helpers/isWebAddress.ts";
import type { CachedProfiles } from "../../../shared/ipc/accountMessages.ts";
import type { Logger } from "../../../shared/logging.ts";
import { fetchWithTimeout } from "../../platform/http/fetchWithRetry.ts";
import type { AccountsFloor } from "../AccountsFloor.ts";

type Collaborators = Pick<AccountsFloor, "addIpcAsyncListener" | "desktopShell" | "orvelLogger" | "userData">;

export type CachedAvatars = Partial<Record<string, { url: string; data: string }>>;

const timeoutMs = 30_000;
const avatarsRecord = "cached-avatar-images";
const getRecordName = (type: ProfileType) => `profiles-${type}`;

/** Keeps profiles and pictures of accounts, so that windows can show them before anybody has answered. */
export class WorkspaceCacheService {
  readonly #services: Collaborators;
  readonly #logger: Logger;

  constructor(services: Collaborators) {
    this.#services = services;
    this.#logger = services.orvelLogger.child({ thread: "main", class: "WorkspaceCacheService" });
  }

  listen(): void {
    const { addIpcAsyncListener, desktopShell, userData } = this.#services;
    const { messages } = desktopShell;
    messages.on("workspaceCacheService:getProfiles", (event, type: ProfileType) => {
      // A window that asks synchronously waits for `returnValue`. A message without an event has
      // nobody to answer.
      if (event) event.returnValue = this.getProfiles(type);
    });
    messages.on("WorkspaceCacheService:getAvatar", (event, userName: string, address: string) => {
      if (event) event.returnValue = this.getAvatar(userName, address);
    });
    messages.on("workspaceCacheService:saveProfiles", (_event, profiles: unknown, type: ProfileType) => {
      userData.set(getRecordName(type), profiles);
    });
    messages.on("WorkspaceCacheService:saveAvatar", (_event, userName: string, address: string | null) => {
      // The promise can be dropped because `saveAvatar` catches the failures of its download.
      void this.saveAvatar(userName, address);
    });
    addIpcAsyncListener("workspaceCacheService:flushHubCredentials", () => userData.remove(getRecordName("hub")));
    messages.on("flushedTarnApiCredentials", () => {
      // Earlier versions also kept the user's organizations.
      for (const name of [avatarsRecord, "profiles-org", getRecordName("user"), getRecordName("teams")]) {
        userData.remove(name);
      }
    });
  }

  getProfiles<Type extends ProfileType>(type: Type): CachedProfiles[Type] | undefined {
    return this.#services.userData.get<CachedProfiles[Type]>(getRecordName(type));
  }

  /** Returns null if there is none, or only one from another address. */
  getAvatar(userName: string, address: string): string | null {
    const avatar = this.#readAvatars()[userName];
    // Another address means another picture, so the old one is withheld until the new one has been
    // saved.
    return avatar?.url === address ? avatar.data : null;
  }

  /** Never rejects: people can do without a picture. */
  async saveAvatar(userName: string, address: string | null): Promise<void> {
    if (!isWebAddress(address)) return;
    try {
      const response = await fetchWithTimeout(address, {}, timeoutMs);
      const type = response.headers.get("content-type") ?? "";
      // Who has no picture gets a page that says so.
      if (!response.ok || !type.startsWith("image/")) return;
      const data = `data:${type};base64,${Buffer.from(await response.arrayBuffer()).toString("base64")}`;
      // The record is read after the download and written with no await in between, so pictures
      // that arrive together don't drop each other. A second picture for the same name replaces
      // the first.
      this.#services.userData.set(avatarsRecord, { ...this.#readAvatars(), [userName]: { url: address, data } });
    } catch (error) {
      this.#logger.debug("A picture could not be fetched.", { error });
    }
  }

  #readAvatars(): CachedAvatars {
    // The empty default lets the lookup and the spread work before the first picture is saved.
    return this.#services.userData.get<CachedAvatars>(avatarsRecord, {});
  }
}
