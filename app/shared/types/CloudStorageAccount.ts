/** A connected account that can hold backups. Its tokens stay in the main process. */
export interface CloudStorageAccount {
  /** As the provider gives it. Those of Dropbox begin with `dbid:`. */
  id: string;
  email: string;
  displayName?: string;
}

export type DropboxAccount = CloudStorageAccount;
export type GoogleDriveAccount = CloudStorageAccount;
