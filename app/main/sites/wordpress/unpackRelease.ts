import { lstat, mkdir, mkdtemp, readdir, rename, rm, stat } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import { execFilePromise } from "../../../node/commands/execPromise.ts";

interface Options {
  /** The only language besides English whose texts are unpacked. */
  language: string;
  /** Whether themes and plugins come along. */
  includeDefaultContent: boolean;
}

/**
 * Adds the files of a WordPress release to a folder. What is there already stays, and a damaged archive leaves nothing.
 */
export async function unpackRelease(archive: string, folder: string, options: Options): Promise<void> {
  const { language, includeDefaultContent } = options;
  const leftOut = [
    ...(includeDefaultContent ? [] : ["themes", "plugins"]),
    ...(language === "en_US" ? ["languages"] : []),
  ];
  await mkdir(folder, { recursive: true });
  const unpacked = await mkdtemp(join(folder, ".wordpress-"));
  try {
    const excludes = leftOut.map((name) => `--exclude=wordpress/wp-content/${name}`);
    await runTar(archive, "--extract", "--directory", unpacked, "--no-same-owner", ...excludes);
    const release = join(unpacked, "wordpress");
    await removeOtherLanguages(join(release, "wp-content", "languages"), language);
    await addMissing(release, folder);
  } finally {
    await rm(unpacked, { recursive: true, force: true, maxRetries: 5 });
  }
}

/** Fails when the file is no archive of WordPress, or not all of one. */
export async function checkRelease(archive: string): Promise<void> {
  const names = (await runTar(archive, "--list")).split(/\r?\n/);
  if (!names.includes("wordpress/wp-includes/version.php")) throw new Error("This is no release of WordPress.");
}

/** The system's own program unpacks thousands of small files several times as fast as this process could. */
async function runTar(archive: string, ...args: string[]): Promise<string> {
  try {
    // It would take a path with a colon for a file on another machine.
    return await execFilePromise("tar", [...args, "--file", basename(archive)], {
      cwd: dirname(archive),
      maxBuffer: Number.POSITIVE_INFINITY,
    });
  } catch (error) {
    // On a full disk it has a line for each of thousands of files.
    throw new Error((error as Error).message.split("\n", 4).join("\n"), { cause: error });
  }
}

async function removeOtherLanguages(folder: string, language: string): Promise<void> {
  const names = await readdir(folder).catch(() => []);
  const others = names.filter((name) => /\.(mo|po|json)$/.test(name) && !name.includes(language));
  await Promise.all(others.map((name) => rm(join(folder, name))));
}

async function addMissing(source: string, target: string): Promise<void> {
  for (const entry of await readdir(source, { withFileTypes: true })) {
    const [from, to] = [join(source, entry.name), join(target, entry.name)];
    const existing = await lstat(to).catch(() => undefined);
    if (!existing) await rename(from, to);
    // People link folders of theirs into a site.
    else if (entry.isDirectory() && (await isFolder(to))) await addMissing(from, to);
  }
}

async function isFolder(path: string): Promise<boolean> {
  return (await stat(path).catch(() => undefined))?.isDirectory() ?? false;
}
