import { connect } from "node:net";
import { join } from "node:path";

const WAIT_MS = 2000;

/**
 * Opens a window as a second start of the browser does: by a message to the running one, at the socket that it keeps in
 * its profile. Saves the start of a process, about a fifth of a second. False where this way is not open.
 */
export async function openInRunningBrowser(profilePath: string, args: string[]): Promise<boolean> {
  if (process.platform === "win32") return false;
  const { promise, resolve } = Promise.withResolvers<boolean>();
  const socket = connect(join(profilePath, "SingletonSocket"));
  socket.setTimeout(WAIT_MS, () => socket.destroy());
  socket.on("connect", () => socket.end(["START", process.cwd(), "browser", ...args].join("\0")));
  socket.on("data", (answer) => resolve(answer.toString() === "ACK"));
  socket.on("error", () => resolve(false));
  socket.on("close", () => resolve(false));
  return await promise;
}
