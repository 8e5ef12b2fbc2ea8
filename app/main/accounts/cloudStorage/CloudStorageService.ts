import type { StorageProvider } from "../../../shared/constants/backup.ts";
import type { CloudStorageAccount } from "../../../shared/types/CloudStorageAccount.ts";
import type { AccountsFloor } from "../AccountsFloor.ts";

export type Collaborators = Pick<AccountsFloor, "addIpcAsyncListener" | "desktopShell" | "userData">;

/** The user's connected accounts at one provider. The list is read again whenever somebody asks. */
export abstract class CloudStorageService {
  abstract readonly slug: StorageProvider;
  readonly #services: Collaborators;

  constructor(services: Collaborators) {
    this.#services = services;
  }

  listen(): void {
    const { addIpcAsyncListener } = this.#services;
    addIpcAsyncListener(`${this.slug}:authenticate`, () => this.authenticate());
    addIpcAsyncListener(`${this.slug}:disconnectAccount`, (accountId) => this.disconnectAccount(accountId));
    addIpcAsyncListener(`${this.slug}:disconnectAll`, () => this.disconnectAll());
    addIpcAsyncListener(`${this.slug}:getAccounts`, () => this.getAccounts());
  }

  getAccounts(): CloudStorageAccount[] {
    const accounts = this.#services.userData.get<unknown>(`${this.slug}Accounts`, []);
    return Array.isArray(accounts) ? (accounts as CloudStorageAccount[]) : [];
  }

  async authenticate(): Promise<CloudStorageAccount> {
    throw new Error("The sign-in is not there yet.");
  }

  disconnectAccount(accountId: string): void {
    const accounts = this.getAccounts();
    const others = accounts.filter(({ id }) => id !== accountId);
    if (others.length === accounts.length) throw new Error(`Account ${accountId} not found`);
    this.#save(others);
    this.#tellWindows("accountRemoved", accountId);
  }

  disconnectAll(): void {
    const accounts = this.getAccounts();
    this.#save([]);
    for (const { id } of accounts) this.#tellWindows("accountRemoved", id);
  }

  #save(accounts: CloudStorageAccount[]): void {
    this.#services.userData.set({ name: `${this.slug}Accounts`, data: accounts, encrypted: true });
  }

  #tellWindows(event: "accountAdded" | "accountRemoved", subject: CloudStorageAccount | string): void {
    for (const window of this.#services.desktopShell.windows.all()) window.send(`${this.slug}:${event}`, subject);
  }
}
