import { randomUUID } from "node:crypto";
import { BACKUP_PASSWORD_CANCELLED_MESSAGE } from "../../../../shared/constants/backup.ts";
import type { StorageAccount } from "../../../../shared/ipc/backupMessages.ts";
import type { Logger } from "../../../../shared/logging.ts";
import { describeReason } from "../../../../node/describeReason.ts";
import { KeyedLock } from "../../../../node/KeyedLock.ts";
import type { AccountsFloor } from "../../../accounts/AccountsFloor.ts";
import { beginOperation } from "../programs/beginOperation.ts";
import { isWrongPasswordError } from "../programs/isWrongPasswordError.ts";
import type { CloudProviders, RcloneClient } from "../programs/RcloneClient.ts";
import type { Repository, ResticClient } from "../programs/ResticClient.ts";
import { getAccountIds } from "../storage/getAccountIds.ts";
import { getRepoPath } from "../storage/pathHelpers.ts";
import {
  getDefaultPassword,
  getResticPasswordForRepo,
  type RepositoryKey,
  setResticPasswordForRepo,
} from "./resticPasswords.ts";

type Collaborators = Pick<AccountsFloor, "desktopShell" | "sendIPCEvent" | "userData"> & {
  cloudProviders: CloudProviders;
  logger: Logger;
  rcloneClient: RcloneClient;
  resticClient: ResticClient;
};

export interface Opening extends StorageAccount {
  resticRepoId: string;
  /** Of the operation. It gets the secrets. */
  folder: string;
  /** What people read while the password that they have given is tried. */
  loadingTitle: string;
  /** Whether the password that works is stored. By default it is. */
  savePasswordOnSuccess?: boolean;
  /** Keeps the window waiting until the action is done. */
  isShort?: boolean;
}

interface PasswordReply {
  submitted: boolean;
  password?: string;
}

/** The computer may have slept until the access to the storage had ended. restic only tries for a minute to go on. */
const renewalMs = 20_000;

/** How often a backup may go on with a new token. Each lasts at least an hour. */
const mostTokens = 24;

export class BackupPasswordCancelledError extends Error {
  override readonly name = "BackupPasswordCancelledError";

  constructor() {
    super(BACKUP_PASSWORD_CANCELLED_MESSAGE);
  }
}

/** Opens repositories, and asks people for passwords that it doesn't know. */
export class RepositoryAccess {
  readonly #services: Collaborators;
  /** The window shows one question at a time. Another one would cancel it. */
  readonly #prompts = new KeyedLock();

  constructor(services: Collaborators) {
    this.#services = services;
  }

  /** Gives the configuration with which `rclone` reaches the account. */
  async connect({ provider, accountId }: StorageAccount, folder: string): Promise<string> {
    const { localId } = getAccountIds(provider, accountId);
    return await this.#services.rcloneClient.createConfigFile({ provider, accountId: localId }, folder);
  }

  /** Gives those of the repositories that are in the account. Fails when the account can't be reached. */
  async findRepositories(account: StorageAccount, resticRepoIds: string[]): Promise<string[]> {
    await using operation = await beginOperation();
    const rcloneConfigPath = await this.connect(account, operation.folder);
    const found: string[] = [];
    for (const id of resticRepoIds) {
      // Where the making of a repository was cut short, there is only its folder.
      const path = `${account.provider}:${getRepoPath(account.provider, id)}/config`;
      if (await this.#services.rcloneClient.isThere(path, rcloneConfigPath)) found.push(id);
    }
    return found;
  }

  /**
   * Runs the action with the password that is known, then with the usual one, then with those that the user enters, as long as
   * the action fails because of it. Don't call this in a site's queue: people may take their time.
   */
  async withResticPasswordRetry<Result>(
    opening: Opening,
    action: (repository: Repository) => Promise<Result>,
  ): Promise<Result> {
    const { resticClient, sendIPCEvent, userData } = this.#services;
    const key = { ...opening, safeAccountId: getAccountIds(opening.provider, opening.accountId).safeId };
    const defaultPassword = getDefaultPassword(userData);
    const storedPassword = getResticPasswordForRepo(userData, key);
    let password = storedPassword;
    let hasTriedDefault = password === defaultPassword;
    let isAsking = false;
    const endQuestion = () => {
      if (isAsking) sendIPCEvent("backup:closePasswordModal");
      isAsking = false;
    };
    try {
      for (;;) {
        try {
          // The window waits for an answer, and nobody can use it until then. The action may take hours.
          if (isAsking) await this.#tryPassword(opening, password, (repository) => resticClient.open(repository));
          if (!opening.isShort) endQuestion();
          const result = await this.#tryPassword(opening, password, action);
          // The user may have changed it while the action ran.
          const isCurrent = getResticPasswordForRepo(userData, key) === storedPassword;
          if (opening.savePasswordOnSuccess !== false && isCurrent) this.#remember(key, password);
          return result;
        } catch (error) {
          if (!isWrongPasswordError(error)) throw error;
        }
        if (hasTriedDefault) {
          isAsking = true;
          password = await this.#prompts.run("", () => this.#promptForResticPassword(opening));
        } else {
          // The user may have removed the own password on another computer.
          this.#services.logger.info("Stored password failed, attempting default password");
          hasTriedDefault = true;
          password = defaultPassword;
        }
      }
    } finally {
      endQuestion();
    }
  }

  /** Runs the task again with a new token if it has failed because the old one has ended meanwhile. */
  async renewingToken<Result>(
    { folder, ...account }: StorageAccount & Pick<Opening, "folder">,
    task: () => Promise<Result>,
  ): Promise<Result> {
    const { localId } = getAccountIds(account.provider, account.accountId);
    const getToken = () => this.#services.cloudProviders[account.provider].getValidAccessToken(localId);
    let token = await getToken();
    for (let count = 1; ; count++) {
      try {
        return await task();
      } catch (error) {
        const newToken = await getToken().catch(() => token);
        if (newToken === token || count === mostTokens) throw error;
        this.#services.logger.info("The access to the storage has ended. Going on with a new one.", { error });
        token = newToken;
        await this.connect(account, folder);
      }
    }
  }

  async #tryPassword<Result>(
    { folder, ...opening }: Opening,
    password: string,
    action: (repository: Repository) => Promise<Result>,
  ): Promise<Result> {
    const configPaths = {
      rcloneConfigPath: await this.connect(opening, folder),
      resticPasswordPath: this.#services.resticClient.createPasswordFile(password, folder),
    };
    const renew = () =>
      this.connect(opening, folder).catch((error: unknown) =>
        this.#services.logger.warn("The access to the storage could not be renewed yet.", { error }),
      );
    // A restore that has to begin anew with each token would never end.
    const renewal = setInterval(() => void renew(), renewalMs);
    try {
      return await action({ provider: opening.provider, resticRepoId: opening.resticRepoId, configPaths });
    } catch (error) {
      // restic also misses a repository that can't be reached. Then this fails with the reason.
      const isMissed = describeReason(error).includes("Is there a repository");
      if (isMissed) await this.findRepositories(opening, [opening.resticRepoId]);
      throw error;
    } finally {
      clearInterval(renewal);
    }
  }

  /** Never fails: what the password was needed for is done by then. At worst, people are asked again. */
  #remember(key: RepositoryKey, password: string): void {
    try {
      setResticPasswordForRepo(this.#services.userData, key, password);
    } catch (error) {
      this.#services.logger.warn("The password of a backup repository could not be stored.", { error });
    }
  }

  async #promptForResticPassword({ provider, accountId, loadingTitle }: Opening): Promise<string> {
    const { cloudProviders, desktopShell, sendIPCEvent } = this.#services;
    const { localId } = getAccountIds(provider, accountId);
    const account = cloudProviders[provider].getAccount(localId);
    const ownerEmail = account?.email || account?.displayName || accountId;
    const replyChannel = `backup:passwordPrompt:${randomUUID()}`;
    const ask = () => sendIPCEvent("backup:requestPassword", { provider, ownerEmail, loadingTitle }, replyChannel);
    const reply = Promise.withResolvers<PasswordReply>();
    const takeReply = (_event: unknown, answer: PasswordReply) => reply.resolve(answer);
    desktopShell.messages.once(replyChannel, takeReply);
    // A window that was closed or loaded anew has lost the question.
    desktopShell.messages.on("main-window-ready", ask);
    ask();
    const { submitted, password } = await reply.promise;
    desktopShell.messages.off("main-window-ready", ask);
    if (!submitted || !password) throw new BackupPasswordCancelledError();
    return password;
  }
}
