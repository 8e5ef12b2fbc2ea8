import { spawn } from "node:child_process";
import { once } from "node:events";
import { existsSync } from "node:fs";
import { type FileHandle, open, rm } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import { Readable, type Transform } from "node:stream";
import { pipeline } from "node:stream/promises";
import { getSafePath } from "../../../shared/helpers/getSafePath.ts";
import type { Site } from "../../../shared/models/Site.ts";
import { writeSecureFile } from "../../../node/files/writeSecureFile.ts";
import { turnToSpawn } from "../../../node/turnToSpawn.ts";
import type { SitesFloor } from "../SitesFloor.ts";
import type { VuzererorService } from "../servicePackages/VuzererorService.ts";
import { adaptToServer } from "./adaptToServer.ts";
import { describeImportAccount, invokersQuery, restrictInvoker } from "./importAccount.ts";
import { mayChange, replaceInStatements, type StatementChange } from "./replaceInStatements.ts";
import { requireWholeDump } from "./requireWholeDump.ts";
import { chooseSettings } from "./chooseSettings.ts";

/**
 * By which the client signs in with an account that has few rights. PHP looks for this file too, and runs nothing as long as
 * it is there: what a dump has just brought could still get the rights of whoever reads the database.
 */
const optionFileName = "import.cnf";

type Database = Pick<SitesFloor["siteDatabase"], "runQuery">;

interface ImportOptions {
  /** For dumps that this application has just made of a whole server, with its accounts. */
  asRoot?: boolean;
  /** Changes the dump on its way. */
  through?: Transform;
}

export type ImportSQLFile = (site: Site, sqlFile: string, options?: ImportOptions) => Promise<string>;

/**
 * How often the server waits for the disk. By default it does after each statement, and many dumps have one for each
 * row. To gather them in transactions would change what a failed import leaves.
 */
const waiting = "@@GLOBAL.innodb_flush_log_at_trx_commit";

/** Comes before all triggers, routines and events. */
const delimiters: StatementChange = { pattern: /^DELIMITER /gm, replace: () => "" };

/**
 * Makes the function that reads a file of any size into the running database of a site, and gives the file back. What
 * the server has taken before a failure stays there.
 */
export function createImportSQLFile(
  services: Pick<SitesFloor, "siteDatabase" | "siteQueue" | "vuzererorServices">,
): ImportSQLFile {
  const { siteDatabase, siteQueue, vuzererorServices } = services;
  const importFile = async (site: Site, sqlFile: string, { asRoot = false, through }: ImportOptions = {}) => {
    const service = vuzererorServices.getSiteServiceByRole(site, "db");
    if (!service?.bin?.mysql) throw new Error("Could not find mysql executable for this site.");
    await using file = await open(sqlFile);
    await requireWholeDump(file, basename(sqlFile));
    const beginning = await readBeginning(file);
    // Our own dumps have all databases of a server, which keep their names.
    const oldDatabase = asRoot ? undefined : findDatabaseName(beginning);
    const ask = (query: string) => siteDatabase.runQuery(site, query, false);
    const answer = await ask(
      `SELECT ${waiting}; SET ${waiting} = 0; SELECT COLLATION_NAME FROM information_schema.COLLATIONS`,
    );
    const [usualWaiting, ...collations] = answer.split("\n");
    const finish = async () => {
      if (!asRoot) await restrictInvokers(siteDatabase, site, service);
      await ask(`SET ${waiting} = ${usualWaiting}; FLUSH ENGINE LOGS`);
    };
    const account = describeImportAccount(site);
    try {
      // Not as arguments: everyone on this machine can read those, and there is a password among them.
      const settings = chooseSettings(service.configPath);
      await runClient(service, [settings], [Readable.from([account.removal])]).catch(() => {});
      await runClient(service, [settings], [Readable.from([account.creation])]);
      if (!asRoot) {
        const optionFile = findOptionFile(service);
        writeSecureFile(optionFile, `!include ${join(dirname(optionFile), "my.cnf")}\n${account.options}`);
      }
      await feedClient(service, file, {
        change: adaptToDatabase(site, collations, { takesOwnership: !asRoot, oldDatabase }),
        settings: asRoot ? settings : chooseSettings(service.configPath, optionFileName),
        keepsComments: asRoot || (/^-- (MySQL|MariaDB) dump /m.test(beginning) && (await mayChange(file, delimiters))),
        through,
      });
    } catch (error) {
      // The server itself may be what has failed.
      await finish().catch(() => {});
      throw error;
    }
    await finish();
    return sqlFile;
  };
  return (site, sqlFile, options) => siteQueue.run(site.id, () => importFile(site, sqlFile, options));
}

/** For the start of a site's database: does what the end of its server, or of the application, has kept an import from. */
export async function finishCutImport(siteDatabase: Database, site: Site, service: VuzererorService): Promise<void> {
  if (listOptionFiles(service).some((path) => existsSync(path))) await restrictInvokers(siteDatabase, site, service);
}

const findOptionFile = ({ configPath }: VuzererorService) => join(getSafePath(configPath), optionFileName);

/** Also where it is if the site has had the other server since. */
const listOptionFiles = (service: VuzererorService) =>
  ["mariadb", "mysql"].map((server) => join(dirname(findOptionFile(service)), "..", server, optionFileName));

async function restrictInvokers(siteDatabase: Database, site: Site, service: VuzererorService): Promise<void> {
  const rows = await siteDatabase.runQuery(site, invokersQuery, false);
  for (const row of rows.split("\n").filter(Boolean)) {
    // Without the first switch, the client would run commands that it finds in names.
    const args = [chooseSettings(service.configPath), "--binary-mode", "--default-character-set=utf8mb4"];
    await runClient(service, args, [Readable.from([restrictInvoker(row)])]);
  }
  for (const path of listOptionFiles(service)) await rm(path, { force: true });
}

async function readBeginning(file: FileHandle): Promise<string> {
  const { buffer, bytesRead } = await file.read(Buffer.alloc(4096), 0, 4096, 0);
  return buffer.toString("latin1", 0, bytesRead);
}

/** The database to which a dump switches at its beginning, if it does. The import account may use only the site's own. */
const findDatabaseName = (beginning: string) => /^use `([^`]+)`/im.exec(beginning)?.[1];

function adaptToDatabase(
  site: Site,
  collations: string[],
  dump: { takesOwnership: boolean; oldDatabase: string | undefined },
): StatementChange {
  // MariaDB lists some without their character set.
  const names = new Set(collations.map((name) => name.replace("utf8mb4_", "")));
  return adaptToServer({
    hasCollation: (name) => names.has(name.replace("utf8mb4_", "")),
    usualCollation: "utf8mb4_unicode_ci",
    database: site.mysql?.database ?? "local",
    ...dump,
  });
}

interface Feed {
  change: StatementChange;
  settings: string;
  /** Other programs than `mysqldump`, and people who take a line out of a dump, write comments that only the client knows. */
  keepsComments: boolean;
  through: Transform | undefined;
}

async function feedClient(
  service: VuzererorService,
  file: FileHandle,
  { change, settings, keepsComments, through }: Feed,
): Promise<void> {
  const changes = [
    ...((await mayChange(file, change)) ? [replaceInStatements(change)] : []),
    ...(through ? [through] : []),
  ];
  // A dump is for the server. Without these switches it could have the client run programs and read other files.
  const args = [settings, "--binary-mode", "--local-infile=0"];
  // Otherwise the client leaves them out, and finds the end of some too late. So triggers would lack theirs, or could have the
  // client take a text in them for statements.
  if (keepsComments) args.push("--comments");
  args.push("local");
  // Through this process the file would take longer, and so would whatever windows ask for meanwhile.
  await runClient(service, args, changes.length > 0 ? [file.createReadStream({ start: 0 }), ...changes] : file);
}

async function runClient(
  service: VuzererorService,
  args: string[],
  input: FileHandle | [Readable, ...Transform[]],
): Promise<void> {
  await turnToSpawn();
  const streams = Array.isArray(input) ? input : undefined;
  const client = spawn(getSafePath(service.bin!.mysql!), args, {
    env: service.env,
    stdio: [Array.isArray(input) ? "pipe" : input.fd, "ignore", "pipe"],
    windowsHide: true,
  });
  let errorOutput = "";
  client.stderr!.setEncoding("utf8").on("data", (text: string) => (errorOutput = (errorOutput + text).slice(-5000)));
  const feeding = streams && pipeline([...streams, client.stdin!]);
  const [[code], cause] = await Promise.all([
    once(client, "close") as Promise<[code: number | null]>,
    feeding?.then(
      () => undefined,
      (error: unknown) => error,
    ),
  ]);
  if (code !== 0) throw new Error(findReason(errorOutput) || "MySQL import exited with non-zero code.", { cause });
  if (cause) throw cause;
}

/** Above its reason the client repeats the statement, which may be as long as the whole dump. */
function findReason(errorOutput: string): string {
  return errorOutput.split("--------------\n").at(-1)!.trim();
}
