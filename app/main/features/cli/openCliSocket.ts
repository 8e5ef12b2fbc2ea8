import { randomBytes } from "node:crypto";
import { once } from "node:events";
import { chmodSync, lstatSync, readdirSync, rmSync } from "node:fs";
import { connect, type Server } from "node:net";
import { join } from "node:path";
import { hasCode } from "../../../shared/helpers/hasCode.ts";
import type { Logger } from "../../../shared/logging.ts";

interface Surroundings {
  tempDir: string;
  logger: Logger;
}

const isWindows = process.platform === "win32";

/**
 * Makes the server listen on a socket that only this user can reach. Returns its path, which clients find in a record.
 */
export async function openCliSocket(server: Server, { tempDir, logger }: Surroundings): Promise<string> {
  const toPath = (name: string) => (isWindows ? `\\\\.\\pipe\\${name}` : join(tempDir, `${name}.sock`));
  const commonPath = toPath("orvel-cli");
  try {
    if (!isWindows) await removeStaleSockets(tempDir, logger);
    return await listenAt(server, commonPath, logger);
  } catch (error) {
    if (!hasCode(error, "EADDRINUSE")) throw error;
  }
  // Another user or another running edition has the usual place. A random name, so that nobody can take it first.
  return await listenAt(server, toPath(`orvel-cli-${randomBytes(6).toString("hex")}`), logger);
}

async function listenAt(server: Server, path: string, logger: Logger): Promise<string> {
  const previousMask = process.umask(0o077);
  try {
    server.listen(path);
  } finally {
    process.umask(previousMask);
  }
  await once(server, "listening");
  try {
    if (!isWindows) chmodSync(path, 0o600);
  } catch (error) {
    logger.warn("Failed to restrict CLI socket permissions", { error });
  }
  return path;
}

/** A killed application leaves its socket behind, and nobody can listen there until it is deleted. */
async function removeStaleSockets(folder: string, logger: Logger): Promise<void> {
  try {
    for (const name of readdirSync(folder)) {
      if (!/^orvel-cli(-[0-9a-f]{12})?\.sock$/.test(name)) continue;
      const path = join(folder, name);
      const isOurs = lstatSync(path, { throwIfNoEntry: false })?.uid === process.getuid!();
      if (isOurs && !(await isAnswered(path))) rmSync(path, { force: true });
    }
  } catch (error) {
    logger.warn("Failed to remove stale CLI sockets", { error });
  }
}

async function isAnswered(path: string): Promise<boolean> {
  const connection = connect(path);
  try {
    await once(connection, "connect");
    return true;
  } catch {
    return false;
  } finally {
    connection.destroy();
  }
}
