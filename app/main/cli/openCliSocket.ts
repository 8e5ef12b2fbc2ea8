import { createHash } from "node:crypto";
import { once } from "node:events";
import { chmodSync, lstatSync, rmSync } from "node:fs";
import { connect, type Server } from "node:net";
import { join } from "node:path";
import type { Logger } from "../../shared/logging.ts";

interface Surroundings {
  tempDir: string;
  userDataPath: string;
  logger: Logger;
}

const isWindows = process.platform === "win32";

/** Lets the server listen where only this user can reach it, and gives the path. Clients read it from a record. */
export async function openCliSocket(server: Server, { tempDir, userDataPath, logger }: Surroundings): Promise<string> {
  const toPath = (name: string) => (isWindows ? `\\\\.\\pipe\\${name}` : join(tempDir, `${name}.sock`));
  const commonPath = toPath("orvel-cli");
  try {
    if (!isWindows) await removeStaleSocket(commonPath, logger);
    return await listenAt(server, commonPath, logger);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== "EADDRINUSE") throw error;
  }
  // Another user has the common place, or another edition that runs.
  const ownPath = toPath(`orvel-cli-${createHash("sha256").update(userDataPath).digest("hex").slice(0, 12)}`);
  if (!isWindows) await removeStaleSocket(ownPath, logger);
  return await listenAt(server, ownPath, logger);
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

/** A socket outlives an application that was killed, and nobody can listen where one lies. */
async function removeStaleSocket(path: string, logger: Logger): Promise<void> {
  const entry = lstatSync(path, { throwIfNoEntry: false });
  if (entry?.uid !== process.getuid!() || (await isAnswered(path))) return;
  try {
    rmSync(path);
  } catch (error) {
    logger.warn("Failed to remove stale CLI socket", { error });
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
