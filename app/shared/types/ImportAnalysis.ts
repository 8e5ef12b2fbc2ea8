import type { ImportData } from "./ImportSiteSettings.ts";

/** Why an archive can't be imported, in words for the user. */
export interface ArchiveError {
  error: { message: string };
}

/** What kind of archive a file is. Goes on as the `importData` of the import. */
export type ImportAnalysis = (ImportData & { type: string }) | ArchiveError;

export function isArchiveError(value: unknown): value is ArchiveError {
  const { error } = (value ?? {}) as Partial<ArchiveError>;
  return typeof error === "object" && error !== null && typeof error.message === "string";
}
