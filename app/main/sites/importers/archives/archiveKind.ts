/** The kinds of archives that can be imported. */
export type ArchiveKind = "application/zip" | "application/gzip";

const kinds: Record<string, ArchiveKind> = { zip: "application/zip", gz: "application/gzip", tgz: "application/gzip" };

/** Goes by the ending of the name. "other" is any file that can't be imported, undefined one without an ending. */
export function findArchiveKind(path: string): ArchiveKind | "other" | undefined {
  const ending = /[^\\/]\.(\w+)$/.exec(path)?.[1]?.toLowerCase();
  return ending ? (kinds[ending] ?? "other") : undefined;
}
