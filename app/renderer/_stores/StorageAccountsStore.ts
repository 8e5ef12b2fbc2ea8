import { action, computed, makeObservable, observableRef } from "mobx";
import { ipcEvents } from "../../shared/ipc/ipcEvents.ts";
import type { CloudStorageAccount } from "../../shared/types/CloudStorageAccount.ts";
import { toast } from "../_components/feedback/toast.ts";
import { ipcAsync, IpcAsyncError } from "../_helpers/ipcAsync.ts";
import { onIPCEvent } from "../_helpers/onIPCEvent.ts";

type Channels = typeof ipcEvents.DROPBOX | typeof ipcEvents.GOOGLE_DRIVE;

/** The connected accounts of one storage provider. The main process changes them, and tells every window. */
export abstract class StorageAccountsStore {
  accounts: readonly CloudStorageAccount[] = [];
  readonly #channels: Channels;

  constructor(channels: Channels) {
    this.#channels = channels;
    makeObservable(this, {
      accounts: observableRef,
      hasAccounts: computed,
      setAccounts: action,
    });
    onIPCEvent(channels.ACCOUNT_ADDED, (account) => this.addAccount(account));
    onIPCEvent(channels.ACCOUNT_REMOVED, (accountId) => this.removeAccount(accountId));
    void this.initializeAccounts();
  }

  get hasAccounts(): boolean {
    return this.accounts.length > 0;
  }

  async initializeAccounts(): Promise<void> {
    this.setAccounts(await ipcAsync(this.#channels.GET_ACCOUNTS).catch(() => []));
  }

  /** Lets the user sign in in the browser. If that fails, the main process tells them why, and this returns nothing. */
  readonly authenticate = async (): Promise<CloudStorageAccount | undefined> =>
    await ipcAsync(this.#channels.AUTHENTICATE).catch(() => undefined);

  /** Returns whether the account is gone. If not, the user has been told why. */
  readonly disconnect = async (accountId: string): Promise<boolean> => {
    try {
      await ipcAsync(this.#channels.DISCONNECT_ACCOUNT, accountId);
      return true;
    } catch (error) {
      const reason = error instanceof IpcAsyncError ? error.messageMain : String(error);
      toast({ type: "error", content: `Uh-oh! Unable to disconnect this account. ${reason}`, pauseOnHover: true });
      return false;
    }
  };

  readonly disconnectAll = (): Promise<void> => ipcAsync(this.#channels.DISCONNECT_ALL);

  setAccounts(accounts: readonly CloudStorageAccount[]): void {
    this.accounts = accounts;
  }

  /** An account that signs in again keeps its place. */
  addAccount(account: CloudStorageAccount): void {
    const isKnown = this.accounts.some(({ id }) => id === account.id);
    this.setAccounts(
      isKnown ? this.accounts.map((each) => (each.id === account.id ? account : each)) : [...this.accounts, account],
    );
  }

  removeAccount(accountId: string): void {
    this.setAccounts(this.accounts.filter(({ id }) => id !== accountId));
  }
}

export class DropboxStore extends StorageAccountsStore {
  constructor() {
    super(ipcEvents.DROPBOX);
  }
}

export class GoogleDriveStore extends StorageAccountsStore {
  constructor() {
    super(ipcEvents.GOOGLE_DRIVE);
  }
}
