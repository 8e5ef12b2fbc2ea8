import { constants } from "node:fs";
import { stat, statfs } from "node:fs/promises";
import type { SiteMessage } from "../../../../shared/types/SiteMessage.ts";
import type { Logger } from "../../../../shared/logging.ts";
import { ZipReader } from "../../siteArchive/ZipReader.ts";
import { findArchiveKind } from "./archiveKind.ts";
import { openTar } from "./readTar.ts";
import { unpackEntries } from "./unpackEntries.ts";
import { UnpackFolder } from "./UnpackFolder.ts";

type Progress = Pick<SiteMessage, "progress" | "progressText" | "downloaded" | "itemSize">;

interface Options {
  logger: Logger;
  showProgress: (progress: Progress) => void;
}

/** There is too little room for what an archive holds. */
export class NoSpaceError extends Error {
  readonly missingBytes: number;

  constructor(missingBytes: number) {
    super(`${missingBytes} bytes of free space are missing.`);
    this.missingBytes = missingBytes;
  }
}

const maxLinkLength = 4096;

/** Unpacks an archive from any source into an empty folder. */
export async function unpackArchive(archivePath: string, folder: string, options: Options): Promise<void> {
  const target = new UnpackFolder(folder, options.logger);
  if (findArchiveKind(archivePath) === "application/zip") await unpackZip(archivePath, folder, target, options);
  else await unpackTar(archivePath, folder, target, options);
  target.finish();
}

async function unpackZip(
  archivePath: string,
  folder: string,
  target: UnpackFolder,
  { showProgress }: Options,
): Promise<void> {
  await using archive = await ZipReader.open(archivePath);
  const { items } = archive;
  await requireSpace(
    folder,
    items.reduce((sum, { size }) => sum + size, 0),
  );
  for (const [index, item] of items.entries()) {
    const { name, mode, modified } = item;
    const type = mode & constants.S_IFMT;
    if (name.endsWith("/")) target.addFolder(name, mode);
    else if (type === constants.S_IFLNK) target.addLink(name, await archive.readText(item, maxLinkLength));
    else await target.addFile(name, { mode, modified }, archive.read(item));
    const remaining = items.length - index - 1;
    showProgress({
      progressText: `${remaining} files remaining`,
      progress: ((index + 1) / items.length) * 100,
    });
  }
}

async function unpackTar(
  archivePath: string,
  folder: string,
  target: UnpackFolder,
  { showProgress }: Options,
): Promise<void> {
  const { size } = await stat(archivePath);
  // Nobody knows how much it is before all of it has been read, but it is hardly less than this.
  await requireSpace(folder, size);
  let read = 0;
  const toMegabytes = (bytes: number) => Math.round(bytes / 1_000_000);
  const onRead = (length: number) => {
    read += length;
    showProgress({ downloaded: toMegabytes(read), itemSize: toMegabytes(size), progress: (read / size) * 100 });
  };
  const archive = await openTar(archivePath, { onRead });
  await unpackEntries(archive, target, (name, text) => target.addLink(name, text));
}

async function requireSpace(folder: string, size: number): Promise<void> {
  const { bavail, bsize } = await statfs(folder);
  const missingBytes = size - bavail * bsize;
  if (missingBytes > 0) throw new NoSpaceError(missingBytes);
}
