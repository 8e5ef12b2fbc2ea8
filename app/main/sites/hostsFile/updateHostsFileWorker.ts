import { chownSync, closeSync, openSync, readFileSync, realpathSync, statSync, writeFileSync } from "node:fs";
import { hasCode } from "../../../shared/helpers/hasCode.ts";
import { isHostName } from "../../../shared/helpers/isHostName.ts";
import { replaceFile } from "../../../node/files/replaceFile.ts";
import { replaceHostsBlock } from "./hostsBlock.ts";

// A program of its own, which runs with administrator rights. Its arguments are the domains of all sites. The exit code
// tells why the file could not be changed.

const exitCodes: Partial<Record<string, number>> = { EPERM: 100, EBUSY: 101 };

const hostsFilePath = process.env.ORVEL_HOSTS_FILE!;
const domains = process.argv.slice(2);
try {
  checkAccess();
  if (!domains.every(isHostName)) throw new Error("Only host names can stand in the hosts file.");
  write(replaceHostsBlock(readFileSync(hostsFilePath, "latin1"), domains));
  process.stdout.write(`Updated hosts file at ${hostsFilePath}\n`);
} catch (error) {
  process.stderr.write(`${String(error)}\n`);
  process.exitCode ||= 1;
}

function checkAccess(): void {
  try {
    closeSync(openSync(hostsFilePath, "r+"));
  } catch (error) {
    process.exitCode = exitCodes[(error as NodeJS.ErrnoException).code ?? ""];
    throw error;
  }
}

function write(text: string): void {
  const content = Buffer.from(text, "latin1");
  // The file may be a link to where the user really keeps it.
  const path = realpathSync(hostsFilePath);
  const { mode, uid, gid } = statSync(path);
  // Whatever the rights of new files are here, everyone has to read this one.
  process.umask(0);
  try {
    replaceFile(path, content, { mode, flush: true });
    chownSync(path, uid, gid);
  } catch (error) {
    // In a container the file is a mount, onto which nothing can be moved.
    if (!hasCode(error, "EBUSY")) throw error;
    writeFileSync(path, content, { flush: true });
  }
}
