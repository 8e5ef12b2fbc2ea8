import { lstat, mkdir, rename, rm, stat, writeFile } from "node:fs/promises";
import { homedir } from "node:os";
import { basename, dirname, join, relative } from "node:path";
import { hasCode } from "../../shared/helpers/hasCode.ts";
import { runProgram } from "../../node/commands/runProgram.ts";

/** Moves a file or folder to the trash, where the user can restore it. Never deletes. */
export async function moveToTrash(path: string): Promise<void> {
  if (process.platform === "darwin") {
    const script = 'tell application "Finder" to delete (POSIX file (item 1 of argv) as alias)';
    await runProgram("osascript", ["-e", "on run argv", "-e", script, "-e", "end run", path]);
  } else if (process.platform === "win32") await moveToRecycleBin(path);
  else await moveToDesktopTrash(path);
}

async function moveToRecycleBin(path: string): Promise<void> {
  const kind = (await lstat(path)).isDirectory() ? "Directory" : "File";
  const script = `Add-Type -AssemblyName Microsoft.VisualBasic
    [Microsoft.VisualBasic.FileIO.FileSystem]::Delete${kind}($env:TARGET, 'OnlyErrorDialogs', 'SendToRecycleBin')`;
  await runProgram("powershell", ["-NoProfile", "-Command", script], { env: { TARGET: path } });
}

interface Trash {
  path: string;
  /** Original paths in this trash are relative to this folder. */
  root: string;
}

/** Uses the trash format of freedesktop.org, which Linux desktops share. */
async function moveToDesktopTrash(path: string): Promise<void> {
  const { dev } = await lstat(path);
  const home = { path: join(process.env.XDG_DATA_HOME || join(homedir(), ".local/share"), "Trash"), root: "/" };
  await mkdir(home.path, { recursive: true, mode: 0o700 });
  const isOnHomeVolume = (await stat(home.path)).dev === dev;
  const { path: trash, root } = isOnHomeVolume ? home : await findVolumeTrash(path, dev);
  for (const folder of ["files", "info"]) await mkdir(join(trash, folder), { recursive: true, mode: 0o700 });

  const original = root === "/" ? path : relative(root, path);
  const info = `[Trash Info]\nPath=${encodeURI(original).replace(/[#?]/g, encodeURIComponent)}\nDeletionDate=${formatLocalTime()}\n`;
  const { name, infoPath } = await reserveName(trash, basename(path), info);
  try {
    await rename(path, join(trash, "files", name));
  } catch (error) {
    await rm(infoPath, { force: true });
    throw error;
  }
}

/** Other volumes have their own trash, so that nothing has to be copied. */
async function findVolumeTrash(path: string, volume: number): Promise<Trash> {
  let root = dirname(path);
  while (root !== "/" && (await stat(dirname(root))).dev === volume) root = dirname(root);
  const user = String(process.getuid?.() ?? 0);
  const shared = await lstat(join(root, ".Trash")).catch(() => null);
  // Without the sticky bit, other users could remove our files. A link could lead anywhere.
  const isSafe = shared?.isDirectory() && (shared.mode & 0o1000) !== 0;
  return { path: isSafe ? join(root, ".Trash", user) : join(root, `.Trash-${user}`), root };
}

/** Whoever creates the info file first owns the name. */
async function reserveName(trash: string, wanted: string, info: string): Promise<{ name: string; infoPath: string }> {
  for (let number = 1; ; number++) {
    const name = number === 1 ? wanted : `${wanted}.${number}`;
    const infoPath = join(trash, "info", `${name}.trashinfo`);
    try {
      await writeFile(infoPath, info, { flag: "wx", mode: 0o600 });
    } catch (error) {
      if (hasCode(error, "EEXIST")) continue;
      throw error;
    }
    // A file whose info file was lost may still be there, and `rename` would replace it.
    if ((await lstat(join(trash, "files", name)).catch(() => null)) === null) return { name, infoPath };
    await rm(infoPath);
  }
}

function formatLocalTime(): string {
  const now = new Date();
  return new Date(now.getTime() - now.getTimezoneOffset() * 60_000).toISOString().slice(0, 19);
}
