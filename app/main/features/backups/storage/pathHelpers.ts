import { delimiter } from "node:path";
import type { StorageProvider } from "../../../../shared/constants/backup.ts";
import { getVuzererorServicePlatform } from "../../../../shared/helpers/getVuzererorServicePlatform.ts";
import { findResource } from "../../../../node/findResource.ts";

/** The folders of the programs that make backups and reach the storage. */
export const getResticPath = () => findResource("bin", "restic", getVuzererorServicePlatform());
export const getRclonePath = () => findResource("bin", "rclone", getVuzererorServicePlatform());

export function buildPathEnv(...folders: (string | undefined)[]): string {
  return folders.filter(Boolean).join(delimiter);
}

/** Where a repository lies in the user's storage. On Dropbox, the application sees only its own folder. */
export function getRepoPath(provider: StorageProvider, resticRepoId: string): string {
  return getTopFolder(provider) + checkRepoId(resticRepoId);
}

/** The folder with what is known of each backup in a repository, or without its id, in all repositories. */
export function getMetadataPath(provider: StorageProvider, resticRepoId: string): string {
  return `${getTopFolder(provider)}metadata/${resticRepoId && checkRepoId(resticRepoId)}/`;
}

export const getMetadataFileName = (snapshotId: string) => `snapshot-${checkSnapshotId(snapshotId)}.json`;

const getTopFolder = (provider: StorageProvider) => (provider === "dropbox" ? "" : "OrvelBackups/");

export const isRepoId = (id: unknown): boolean => typeof id === "string" && /^[a-z\d][a-z\d-]*$/i.test(id);
export const isSnapshotId = (id: unknown): boolean => typeof id === "string" && /^[a-f\d]+$/.test(id);

/** Ids come from files in the storage, which others may share, and become paths and arguments. */
export function checkRepoId(id: string): string {
  if (!isRepoId(id)) throw new Error(`"${id}" can't be the id of a backup repository.`);
  return id;
}

export function checkSnapshotId(id: string): string {
  if (!isSnapshotId(id)) throw new Error(`"${id}" can't be the id of a backup.`);
  return id;
}
