import { spawn } from "node:child_process";
import { once } from "node:events";
import { fstatSync } from "node:fs";
import { copyFile, type FileHandle, mkdir, open, rename, rm, stat } from "node:fs/promises";
import { dirname, join } from "node:path";
import { text } from "node:stream/consumers";
import { hasCode } from "../../../shared/helpers/hasCode.ts";
import { turnToSpawn } from "../../../node/turnToSpawn.ts";
import { chooseSettings } from "./chooseSettings.ts";
import { quoteName } from "./quoteSql.ts";

interface DumpProgram {
  program: string;
  /** The folder of the `my.cnf` that the program reads. */
  configPath: string;
  patienceMs?: number;
}

interface Dump extends DumpProgram {
  database: string;
  extraOptions: string[];
  /** The site's own folder for dumps, which holds the file until it is whole. */
  sqlFolder: string;
  file: string;
}

/** The file is replaced only by a whole dump that has reached the disk. Nobody else can read it. */
export async function writeDump({ sqlFolder, file, database, extraOptions, ...dump }: Dump): Promise<void> {
  const temporaryPath = join(sqlFolder, `${database}.sql.tmp`);
  await mkdir(sqlFolder, { recursive: true });
  await rm(temporaryPath, { force: true });
  await using temporaryFile = await open(temporaryPath, "wx", 0o600);
  const { ino } = await temporaryFile.stat();
  // Workers dump too, and the site's queue does not reach them. The dump that began last keeps the place.
  const isInPlace = async () => (await stat(temporaryPath).catch(() => undefined))?.ino === ino;
  try {
    await runDumpProgram(dump, ["--extended-insert=FALSE", ...extraOptions, database], temporaryFile);
    await temporaryFile.sync();
    if (!(await isInPlace())) throw new Error("Another dump of this database has begun meanwhile.");
    await mkdir(dirname(file), { recursive: true });
    await move(temporaryPath, file);
  } catch (error) {
    if (await isInPlace()) await rm(temporaryPath, { force: true });
    throw error;
  }
}

interface ServerContent {
  databases: string[];
  /** Tables and views, named with their database. */
  leftOut: string[];
  /** Those of the server's own tables that hold accounts, their rights, routines and events. */
  systemTables: string[];
}

/**
 * Writes whole databases into one new file, as they are at one moment, in the form that a server reads fastest. Nobody
 * has to wait for it, and nobody else can read it. With `systemTables` it has no triggers.
 */
export async function writeFastDump(
  program: DumpProgram,
  { databases, leftOut, systemTables }: ServerContent,
  file: string,
): Promise<void> {
  await using handle = await open(file, "ax", 0o600);
  const hasRows = systemTables.length > 0;
  if (hasRows) {
    // Accounts as rows, since rights outlive their tables, and no server grants them for what is gone. It keeps those it has.
    // Routines and events too, since the client can take a part of their texts for statements, and would run them as `root`.
    // They go when their database does, and views need them.
    const removals = databases.map((name) => `DROP DATABASE IF EXISTS ${quoteName(name)};\n`);
    await handle.appendFile(`${removals.join("")}USE mysql;\n`);
    const rows = ["--no-create-info", "--complete-insert", "--insert-ignore", "--hex-blob", "--events"];
    await runDumpProgram(program, [...rows, "mysql", ...systemTables], handle);
    await handle.appendFile("FLUSH PRIVILEGES;\n");
  }
  const more = hasRows ? ["--skip-triggers"] : ["--add-drop-database", "--routines", "--events", "--triggers"];
  // Names of databases may look like options.
  const choice = ["--databases", "--", ...databases];
  await runDumpProgram(program, ["--hex-blob", ...more, ...leaveOut(leftOut), ...choice], handle);
}

/** Takes tables and views, named with their database. */
export const leaveOut = (names: string[]) => names.map((name) => `--ignore-table=${name}`);

/** The server has stopped answering, so whatever it is asked next may wait as long. */
export class StuckDumpError extends Error {
  override readonly name = "StuckDumpError";
}

/**
 * A locked table or a server that hangs would hold up the site for good. A dump that is only slow, because of its size or
 * its disk, goes on in small steps.
 */
const defaultPatienceMs = 30_000;

/** The program writes the file itself: its many small pieces would take three times as long through this process. */
async function runDumpProgram(
  { program, configPath, patienceMs = defaultPatienceMs }: DumpProgram,
  args: string[],
  file: FileHandle,
): Promise<void> {
  await turnToSpawn();
  // In a transaction the dump shows one moment without locking tables, for which it would wait until others have ended
  // their own transactions. Tables of engines without transactions are each whole, but not of the same moment.
  const child = spawn(program, [chooseSettings(configPath), "--single-transaction", ...args], {
    env: {},
    stdio: ["ignore", file.fd, "pipe"],
    windowsHide: true,
  });
  // Counted in looks, not by the clock, which goes on while the computer sleeps.
  const looks = 30;
  let quietLooks = 0;
  let lastSize = -1;
  const watch = setInterval(() => {
    const { size } = fstatSync(file.fd);
    quietLooks = size === lastSize ? quietLooks + 1 : 0;
    lastSize = size;
    if (quietLooks === looks) child.kill("SIGKILL");
  }, patienceMs / looks);
  const end = Promise.all([text(child.stderr!), once(child, "close") as Promise<[number | null]>]);
  const [reason, [code]] = await end.finally(() => clearInterval(watch));
  if (quietLooks >= looks) {
    throw new StuckDumpError("The database does not go on with its dump. Another program may have locked a table.");
  }
  if (code !== 0) throw new Error(`mysqldump exited with non-zero exit code: ${code} ${reason}`.trim());

  // It reports success even when the disk was too full for its last lines. Then there is no room for this byte either.
  const { size } = await file.stat();
  await file.appendFile("\n");
  await file.truncate(size);
}

async function move(source: string, target: string): Promise<void> {
  try {
    await rename(source, target);
  } catch (error) {
    if (!hasCode(error, "EXDEV")) throw error;
    const besideTarget = `${target}.tmp`;
    await copyFile(source, besideTarget);
    await rename(besideTarget, target);
    await rm(source);
  }
}
