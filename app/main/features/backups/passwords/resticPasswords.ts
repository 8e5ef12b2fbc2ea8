import type { StorageProvider } from "../../../../shared/constants/backup.ts";
import { readSettings } from "../../../../shared/constants/settings.ts";
import type { PlatformFloor } from "../../../platform/PlatformFloor.ts";

/** The same repository in two accounts has two passwords. */
export interface RepositoryKey {
  provider: StorageProvider;
  safeAccountId: string;
  resticRepoId: string;
}

type UserData = PlatformFloor["userData"];
type StoredPasswords = Partial<Record<string, Record<string, Record<string, string>>>>;

const name = "backup-restic-passwords";

const readPasswords = (userData: UserData) =>
  userData.get<StoredPasswords>({ name, defaults: {}, persistDefaultsEncrypted: true });

export const getDefaultPassword = (userData: UserData) => readSettings(userData, "backup-settings").defaultPassword;

/** The default password unless the user has set another. */
export function getResticPasswordForRepo(userData: UserData, key: RepositoryKey): string {
  const stored = readPasswords(userData)[key.provider]?.[key.safeAccountId]?.[key.resticRepoId];
  return stored || getDefaultPassword(userData);
}

export function setResticPasswordForRepo(userData: UserData, key: RepositoryKey, password: string): void {
  const { provider, safeAccountId, resticRepoId } = key;
  const passwords = readPasswords(userData);
  const accounts = passwords[provider];
  const repositories = { ...accounts?.[safeAccountId], [resticRepoId]: password };
  const data = { ...passwords, [provider]: { ...accounts, [safeAccountId]: repositories } };
  userData.set({ name, data, encrypted: true });
}
