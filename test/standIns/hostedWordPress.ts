import { execFile } from "node:child_process";
import { mkdir, mkdtemp, readFile, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { promisify } from "node:util";

const run = promisify(execFile);
const archive = join(import.meta.dirname, "..", "..", "extraResources", "wordpress.tar.gz");

export interface HostedPlace {
  /** The folder that the web server of the hosting platform would show. */
  publicPath: string;
  /** The dump that would make the site's database. */
  databasePath: string;
}

interface HostedSite extends HostedPlace {
  domain: string;
  title: string;
}

let theme: Promise<string> | undefined;

/** Each release of WordPress comes with another one. */
async function findTheme(): Promise<string> {
  const styles = "wordpress/wp-content/themes/*/style.css";
  const { stdout } = await run("tar", ["--list", "--file", archive, "--wildcards", styles]);
  return stdout.split("/")[3]!;
}

/** Writes the site's content: its database, its configuration and an upload. WordPress itself would take a second. */
export async function writeSite({ publicPath, databasePath, domain, title }: HostedSite): Promise<void> {
  await mkdir(join(publicPath, "wp-content", "uploads"), { recursive: true });
  const dump = await readFile(join(import.meta.dirname, "wordPress.sql"), "utf8");
  const values = { domain, title: title.replaceAll("'", "''"), theme: await (theme ??= findTheme()) };
  const fill = (_: string, name: keyof typeof values) => values[name];
  await writeFile(databasePath, dump.replace(/\{\{(domain|title|theme)\}\}/g, fill));
  await writeFile(join(publicPath, "wp-content", "uploads", "hours.txt"), "From six to noon\n");
  const configuration = `<?php\ndefine( 'DB_NAME', 'remote' );\n$table_prefix = 'wp_';\nrequire_once __DIR__ . '/wp-settings.php';\n`;
  await writeFile(join(publicPath, "wp-config.php"), configuration);
}

/** Adds the program itself to sites. They share its files until one of them gets another version. */
export async function addWordPress(publicPaths: string[]): Promise<void> {
  const source = await mkdtemp(join(tmpdir(), "orvel-wordpress-"));
  await run("tar", ["--extract", "--file", archive, "--strip-components=1", "--directory", source]);
  for (const path of publicPaths) await run("cp", ["--archive", "--link", `${source}/.`, path]);
  await rm(source, { recursive: true });
}
