import { connect } from "node:net";
import { join } from "node:path";

const WAIT_MS = 2000;

/**
 * Opens a window the way a second start of the browser does: it sends a message to the running browser, through the
 * socket in its profile. This saves starting a process, about 0.2 seconds. Returns false if it isn't possible.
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
