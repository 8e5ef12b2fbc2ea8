import { mkdir, mkdtemp, readlink, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join, posix } from "node:path";
import { osPath } from "../../../../node/osPath.ts";
import type { PlatformFloor } from "../../../platform/PlatformFloor.ts";
import { RsyncError } from "../../../platform/ssh/RsyncService.ts";
import { encodeList, missingFolder, toPattern, type TransferStep } from "./planTransfer.ts";
import { decodeName, encodeName, unreadableFilesCode } from "./rsyncOutput.ts";

/** A step of a transfer, with all that rsync needs for it. */
export interface RsyncCommand extends TransferStep {
  source: string;
  target: string;
}

/** Takes one step of a transfer. Returns the output. */
export async function runRsync(
  { rsync, ssh }: Pick<PlatformFloor, "rsync" | "ssh">,
  command: RsyncCommand,
  progress?: (text: string) => void,
): Promise<string> {
  const { args, fileList, parents, rules = "", source, target } = command;
  await ssh.createKnownHostsFolder();
  if (!fileList) {
    const run = (excludes: string[]) => rsync.run({ args: [...excludes, ...args, source, target], progress });
    return await run([]).catch(async (error: unknown) => {
      if (!(error instanceof RsyncError && error.code === unreadableFilesCode)) throw error;
      const links = await findPlatformLinks(error.deadLinks.map(decodeName));
      if (links.length === 0) throw error;
      return await run(links.map((link) => `--exclude=/${toPattern(posix.relative(source, link))}`));
    });
  }
  // Nobody else may read the lists, or put other ones in their place.
  const folder = await mkdtemp(join(tmpdir(), "VELConnect-"));
  const [listPath, rulesPath] = [join(folder, "files"), join(folder, "rules")];
  try {
    await writeFile(listPath, parents ? Buffer.concat([fileList, await makeParents(folder, parents)]) : fileList);
    await writeFile(rulesPath, rules);
    const lists = [
      `--files-from=${osPath.maybeConvertToCygwinPath(listPath, false)}`,
      `--filter=merge ${osPath.maybeConvertToCygwinPath(rulesPath, false)}`,
    ];
    const ends = [parents ? osPath.maybeConvertToCygwinPath(folder, true) : source, target];
    return await rsync.run({ args: [...args, ...lists, ...ends], progress });
  } finally {
    await rm(folder, { recursive: true });
  }
}

/**
 * Gives the rest of the list for a deletion. Before 3.2.3, rsync refuses files without the folders around them. With the security
 * updates of May 2026, it refuses missing files after folders ("invalid file mode").
 */
async function makeParents(folder: string, parents: string[]): Promise<Buffer> {
  await mkdir(join(folder, missingFolder));
  const made: string[] = [];
  for (const parent of parents) {
    const path = Buffer.concat([Buffer.from(join(folder, "parents/")), encodeName(parent)]);
    try {
      await mkdir(path, { recursive: true });
      made.push(`parents/./${parent}`);
    } catch {
      // Windows can't have some names of the platform. Newer versions do without.
    }
  }
  return encodeList(made);
}

/** A pull has brought these. They lead somewhere on the platform only, so a push leaves them there as they are. */
async function findPlatformLinks(deadLinks: string[]): Promise<string[]> {
  const targets = await Promise.all(deadLinks.map((link) => readlink(link).catch(() => "")));
  return deadLinks.filter((_, index) => targets[index]!.startsWith("/sites/"));
}
