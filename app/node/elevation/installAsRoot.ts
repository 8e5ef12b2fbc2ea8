import { createHash } from "node:crypto";
import { rmSync } from "node:fs";
import { mkdtemp, realpath, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { basename, dirname, join } from "node:path";
import type { Outputs } from "../commands/execPromise.ts";
import { sudo } from "./sudo.ts";

interface Installation {
  content: Uint8Array;
  /** Where the file goes as a rule. No link. */
  target: string;
  /**
   * A line for `/bin/sh`, which finds the content in `file`, the target in `$1` and the arguments from `$2` on. `moveToTarget`
   * is a part of it for most.
   */
  command: string;
  args?: string[];
}

const digestProgram = process.platform === "darwin" ? "shasum -a 256" : "sha256sum";

/** Whoever may write there could have put a link to one of the system's folders in the target's place. */
export const moveToTarget = process.platform === "linux" ? 'mv -fT file "$1"' : 'mv -f file "$1"';

const preparation = [
  // Beside the target, so that the file gets there by renaming.
  'folder=$(mktemp -d "$3.XXXXXX")',
  'cd "$folder"',
  // Whoever may write to the folder around it could have exchanged it.
  '[ -O . ] && [ "$(pwd -P)" = "$folder" ]',
  `trap 'rm -f file; rmdir "$folder"' EXIT`,
  'cat "$1" >file',
  expectDigest("file", "$2"),
  "shift 3",
].join(" && ");

/**
 * Has root put a finished file in its place. The plug-ins of sites can change every file of this user, and so of the
 * application too. Root therefore runs only the system's own programs, and takes only this content, which it checks where
 * nobody else can write.
 */
export async function installAsRoot({ content, target, command, args = [] }: Installation): Promise<Outputs> {
  const folder = await mkdtemp(join(tmpdir(), "orvel-install-"));
  const removeFolder = () => rmSync(folder, { recursive: true, force: true });
  // People may quit while the prompt is open.
  process.once("exit", removeFolder);
  try {
    const source = join(folder, "file");
    await writeFile(source, content);
    const name = basename(target);
    const place = join(await realpath(dirname(target)), name);
    const script = `${preparation} && { ${command}; }`;
    // Seen from the folder beside it, the target stays where it is, whatever happens to the folders above.
    return await sudo("/bin/sh", ["-c", script, "sh", source, createDigest(content), place, `../${name}`, ...args]);
  } finally {
    process.off("exit", removeFolder);
    removeFolder();
  }
}

export function createDigest(content: Uint8Array): string {
  return createHash("sha256").update(content).digest("hex");
}

/** A condition for `/bin/sh`. Both are put within double quotes. */
export function expectDigest(path: string, digest: string): string {
  return `[ "$(${digestProgram} <"${path}")" = "${digest}  -" ]`;
}
