import { copyFile, lstat, mkdir, readdir, readFile, rename, rm, writeFile } from "node:fs/promises";
import { join, relative } from "node:path";
import { gzipSync } from "node:zlib";
import { create, extract } from "tar";
import { KeyedLock } from "../../../app/node/KeyedLock.ts";
import type { HostedPlace } from "../hostedWordPress.ts";

/** All archives of a site have their dump at the same place. */
const turns = new KeyedLock();

/** Paths begin with "./". */
export interface Instructions {
  add: string[];
  rm: string[];
  ln: string[];
  mkdir: string[];
}

/** Describes every file, folder and link of the site, but not what lies in linked folders. */
export async function listFiles(publicPath: string): Promise<object[]> {
  const entries = await readdir(publicPath, { recursive: true, withFileTypes: true });
  return await Promise.all(
    entries.map(async ({ name, parentPath }) => {
      const path = relative(publicPath, join(parentPath, name));
      const found = await lstat(join(publicPath, path));
      const type = found.isDirectory() ? "d" : found.isSymbolicLink() ? "l" : "-";
      return { type, path: `./${path}`, size: found.size, mtime: Math.floor(found.mtimeMs / 1000) };
    }),
  );
}

/** Packs what a pull asks for. */
export async function pack(
  { publicPath, databasePath }: HostedPlace,
  { add, ln }: Instructions,
  withDatabase: boolean,
  archivePath: string,
): Promise<void> {
  const paths = [...add, ...ln];
  const dumpPath = join(publicPath, ".connect-pull.sql");
  if (withDatabase) paths.push("./.connect-pull.sql");
  // The program refuses to make an archive of nothing.
  if (paths.length === 0) return await writeFile(archivePath, gzipSync(Buffer.alloc(1024)));
  await turns.run(publicPath, async () => {
    if (withDatabase) await copyFile(databasePath, dumpPath);
    await create({ cwd: publicPath, file: archivePath, gzip: true, noDirRecurse: true }, paths);
    await rm(dumpPath, { force: true });
  });
}

/** Does what an uploaded archive says. */
export async function unpack({ publicPath, databasePath }: HostedPlace, archivePath: string): Promise<void> {
  await extract({ cwd: publicPath, file: archivePath, strict: true });
  const instructionsPath = join(publicPath, ".connect-manifest.json");
  const instructions = JSON.parse(await readFile(instructionsPath, "utf8")) as Instructions;
  await rm(instructionsPath);
  // Only a push of the database has the file.
  await rename(join(publicPath, ".connect-push.sql"), databasePath).catch(() => undefined);
  for (const path of instructions.rm) await rm(join(publicPath, path), { recursive: true, force: true });
  for (const path of instructions.mkdir) await mkdir(join(publicPath, path), { recursive: true });
}
