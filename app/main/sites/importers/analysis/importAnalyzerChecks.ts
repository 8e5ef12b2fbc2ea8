/*
 * Lists the entries of an archive and holds the rules by which its kind is recognised. The entries
 * are read once and passed to validation and to the checks as part of the same object. Checks
 * answer false for an archive that isn't theirs, so that the next one gets its turn; the generic
 * check comes last, because archives of the other kinds can fit it too.
 */
import { open } from "node:fs/promises";
import { join, sep } from "node:path";
import type { ImportAnalysis } from "../../../../shared/types/ImportAnalysis.ts";
import { orvelLogger } from "../../../../node/orvelLogger.ts";
import { ZipReader } from "../../siteArchive/ZipReader.ts";
import { type ArchiveKind, findArchiveKind } from "../archives/archiveKind.ts";
import { openTar, readTarName, SparseFileError } from "../archives/readTar.ts";
import { ImportAnalyzerError } from "../importErrors.ts";

export interface ArchiveMeta {
  /** The paths in the archive, with forward slashes. Those of folders end in one. */
  entries: string[];
  archive: { mime: ArchiveKind; path: string };
}

type Check = (meta: ArchiveMeta) => Promise<ImportAnalysis | false>;

const logger = orvelLogger.child({ thread: "worker", class: "importAnalyzerChecks" });

/**
 * Trusts the ending of the name, so a file with the wrong one fails while it is read. Such errors
 * come out as an ImportAnalyzerError, whose message the user sees.
 */
export async function getArchiveEntries(path: string): Promise<string[]> {
  const kind = findArchiveKind(path);
  if (kind === "application/zip") return await listZip(path).catch(fail("Error while trying to read Zip archive."));
  if (kind === "application/gzip") {
    return await listTar(path).catch(fail("Couldn't read archive entries. See the Orvel log for more details."));
  }
  throw new ImportAnalyzerError("Archive must be either a Zip or tar.gz file.");
}

/** Throws when an archive can't be a site's. */
export function validateArchive({ entries }: ArchiveMeta): void {
  // Comes first, as an empty archive would otherwise be said to lack a wp-content folder.
  if (entries.length === 0) throw new ImportAnalyzerError("The archive is empty.");
  if (!entries.some(isInContentFolder)) throw new ImportAnalyzerError("The archive has no wp-content folder.");
  if (!entries.some(isDump)) throw new ImportAnalyzerError("The archive has no .sql files.");
}

/** The second name is that of older versions. */
export const siteRecordNames = ["orvel-site.json", "quillmark-site.json"];
export const wpFerrowRecordName = "wpferrow-export.json";

/**
 * Compares whole paths, so a record inside a folder doesn't count.
 */
export const checkOrvelExport: Check = async ({ entries, archive }) =>
  archive.mime === "application/zip" && entries.some((entry) => siteRecordNames.includes(entry))
    ? { type: "orvel-export" }
    : false;

export const checkWpFerrow: Check = async ({ entries, archive }) =>
  archive.mime === "application/zip" && entries.includes(wpFerrowRecordName) ? { type: "wpferrow-export" } : false;

/** That plugin describes its backups behind the end of the archive. */
export const checkBackupBuddy: Check = async ({ archive }) => {
  if (archive.mime !== "application/zip") return false;
  try {
    // Without the flag "m", "$" is the very end of the file. If nothing matches, text stays
    // undefined and the check answers false.
    const [, text] = /MetaData:([^]*)MetaData-End:$/i.exec(await readEnd(archive.path)) ?? [];
    const metadata: unknown = text && JSON.parse(text.replace(/[\r\n]/g, ""));
    if (typeof metadata !== "object" || metadata === null) return false;
    return { type: "backupbuddy", metadata: metadata as Record<string, unknown> };
  } catch {
    return false;
  }
};

export const checkGenericArchive: Check = async ({ entries }) => {
  const sql = entries.filter(isDump);
  // Gives paths without a slash at the end, such as "old/wp-content". For
  // "wp-content/uploads/wp-content/a" it is the inner folder, since the optional beginning is
  // tried first.
  const contentFolders = entries
    .filter((entry) => isInContentFolder(entry) && !isInnerContentFolder(entry))
    .map((entry) => /^(.*?\/)?wp-content(?=\/)/.exec(entry)![0]);
  const [first, ...others] = new Set(contentFolders);
  if (!first || sql.length === 0) return false;
  // The shortest path is most likely the site's own, not a nested copy. Among equals, the first in
  // the archive stays.
  const shortest = others.reduce((best, folder) => (folder.length < best.length ? folder : best), first);
  // Steps out of wp-content and ends in a separator: "old/wp-content" gives "old/", and
  // "wp-content" gives "./".
  const fileDir = join(shortest, "..", sep);
  return { type: "generic-archive", sql, fileDir };
};

/** The first that recognises an archive decides. */
export const checks: Check[] = [checkOrvelExport, checkWpFerrow, checkBackupBuddy, checkGenericArchive];

/**
 * True if any part of the path starts with a dot, so a dump in ".git/" is ignored as well.
 */
const isHidden = (entry: string) => /(^|\/)\./.test(entry);
const isDump = (entry: string) => entry.endsWith(".sql") && !isHidden(entry);
/**
 * Needs a slash behind the name: a bare "wp-content" may be a file.
 */
const isInContentFolder = (entry: string) => /(^|\/)wp-content\//.test(entry) && !isHidden(entry);
const isInnerContentFolder = (entry: string) => /(^|\/)wp-content\/(.*\/)?wp-content$/.test(entry);

async function listZip(path: string): Promise<string[]> {
  await using archive = await ZipReader.open(path);
  return archive.items.map(({ name }) => name);
}

async function listTar(path: string): Promise<string[]> {
  const entries: string[] = [];
  for await (const entry of await openTar(path)) entries.push(readTarName(entry));
  // The entry "./" for the packed folder itself has an empty name once its beginning is removed.
  return entries.filter(Boolean);
}

/**
 * Returns never, so that a catch with it leaves the type of the list as it is. A sparse file keeps
 * its own message, which tells the user how to pack the archive again.
 */
function fail(message: string): (error: unknown) => never {
  return (error) => {
    logger.error(message, { error });
    throw new ImportAnalyzerError(error instanceof SparseFileError ? error.message : message);
  };
}

async function readEnd(path: string): Promise<string> {
  const length = 1024;
  await using file = await open(path);
  const { size } = await file.stat();
  // The start position below would be negative. Metadata is found only if both markers lie within
  // these last 1024 bytes.
  if (size < length) return "";
  const { buffer } = await file.read(Buffer.alloc(length), 0, length, size - length);
  return buffer.toString();
}
