import type { ConnectFileInfoType, ConnectSyncOperation } from "../constants/connect.ts";

/** A file, folder or link on one side of a push or pull. */
export interface ConnectFileInfo {
  type: ConnectFileInfoType;
  /** Starts with "./", as in `./wp-content/index.php`. Folders have no slash at their end. */
  path: string;
  size: number;
  /** Seconds since 1970. */
  mtime: number;
}

/** All files of one side. Tarnwell writes and reads this form too. */
export interface ConnectManifestIndex {
  free: null;
  files: ConnectFileInfo[];
  /** What could not be read here, such as a link to a drive that isn't connected. Nobody knows what it holds. */
  unread?: string[];
}

/** What a push or pull does on the side that it changes: the paths to add, remove, link and create as folders. */
export type SyncInstructions = Record<ConnectSyncOperation, string[]>;

/** How the two sides differ. */
export interface ConnectManifest {
  /** What Tarnwell has prepared for this push or pull, which has to name it. */
  partialMigrationID?: string | number;
  syncInstructions: SyncInstructions;
  localIndex: ConnectManifestIndex;
  remoteIndex: ConnectManifestIndex;
}

export interface ConnectManifestReply {
  /** The one of the request, by which windows ignore answers that come too late. -1 if the request was cancelled. */
  manifestRequestToken: number;
  response: ConnectManifest | { errorCode: string; details: string } | Record<string, never>;
}
