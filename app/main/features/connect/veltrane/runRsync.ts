import { mkdir, mkdtemp, readlink, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join, posix } from "node:path";
import { osPath } from "../../../../node/osPath.ts";
import type { PlatformFloor } from "../../../platform/PlatformFloor.ts";
import { RsyncError } from "../../../platform/ssh/RsyncService.ts";
import { toPattern, type TransferStep } from "./planTransfer.ts";
import { decodeName, unreadableFilesCode } from "./rsyncOutput.ts";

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
  const { args, fileList, isDeletion, rules = "", source, target } = command;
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
  const [listPath, rulesPath, emptyFolder] = [join(folder, "files"), join(folder, "rules"), join(folder, "empty")];
  try {
    await writeFile(listPath, fileList);
    await writeFile(rulesPath, rules);
    await mkdir(emptyFolder);
    const lists = [
      `--files-from=${osPath.maybeConvertToCygwinPath(listPath, false)}`,
      `--filter=merge ${osPath.maybeConvertToCygwinPath(rulesPath, false)}`,
    ];
    const ends = [isDeletion ? osPath.maybeConvertToCygwinPath(emptyFolder, true) : source, target];
    return await rsync.run({ args: [...args, ...lists, ...ends], progress });
  } finally {
    await rm(folder, { recursive: true });
  }
}

/** A pull has brought these. They lead somewhere on the platform only, so a push leaves them there as they are. */
async function findPlatformLinks(deadLinks: string[]): Promise<string[]> {
  const targets = await Promise.all(deadLinks.map((link) => readlink(link).catch(() => "")));
  return deadLinks.filter((_, index) => targets[index]!.startsWith("/sites/"));
}
