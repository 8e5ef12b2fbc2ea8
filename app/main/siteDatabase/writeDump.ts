import { spawn } from "node:child_process";
import { once } from "node:events";
import { copyFile, type FileHandle, mkdir, open, rename, rm, stat } from "node:fs/promises";
import { dirname, join } from "node:path";
import { turnToSpawn } from "../_helpers/turnToSpawn.ts";

interface Dump {
  program: string;
  /** The folder of the `my.cnf` that the program reads. */
  configPath: string;
  database: string;
  /** The site's own folder for dumps, which holds the file until it is whole. */
  sqlFolder: string;
  file: string;
}

/** The file is replaced only by a whole dump that has reached the disk. */
export async function writeDump({ sqlFolder, file, ...dump }: Dump): Promise<void> {
  const temporaryPath = join(sqlFolder, `${dump.database}.sql.tmp`);
  await mkdir(sqlFolder, { recursive: true });
  await rm(temporaryPath, { force: true });
  await using temporaryFile = await open(temporaryPath, "wx");
  const { ino } = await temporaryFile.stat();
  // Workers dump too, and the site's queue does not reach them. The dump that began last keeps the place.
  const isInPlace = async () => (await stat(temporaryPath).catch(() => undefined))?.ino === ino;
  try {
    await runDumpProgram(dump, temporaryFile);
    if (!(await isInPlace())) throw new Error("Another dump of this database has begun meanwhile.");
    await mkdir(dirname(file), { recursive: true });
    await move(temporaryPath, file);
  } catch (error) {
    if (await isInPlace()) await rm(temporaryPath, { force: true });
    throw error;
  }
}

/** The program writes the file itself: its many small pieces would take three times as long through this process. */
async function runDumpProgram(
  dump: Pick<Dump, "program" | "configPath" | "database">,
  file: FileHandle,
): Promise<void> {
  const { program, configPath, database } = dump;
  await turnToSpawn();
  const child = spawn(program, ["--extended-insert=FALSE", database], {
    env: { MYSQL_HOME: configPath },
    stdio: ["ignore", file.fd, "ignore"],
    windowsHide: true,
  });
  const [code] = (await once(child, "close")) as [number | null];
  if (code !== 0) throw new Error(`mysqldump exited with non-zero exit code: ${code}`);

  // It ends in peace although its last lines found no room on the disk. Then this byte finds none either.
  const { size } = await file.stat();
  await file.appendFile("\n");
  await file.truncate(size);
  await file.sync();
}

async function move(source: string, target: string): Promise<void> {
  try {
    await rename(source, target);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== "EXDEV") throw error;
    const besideTarget = `${target}.tmp`;
    await copyFile(source, besideTarget);
    await rename(besideTarget, target);
    await rm(source);
  }
}
