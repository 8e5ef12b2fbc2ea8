import { spawn } from "node:child_process";
import { once } from "node:events";
import type { Readable } from "node:stream";

/** Starts a virtual screen for real windows. */
export async function startDisplay(): Promise<{ name: string; end(): void }> {
  // When its last program ends, the server would begin anew, and turn away whoever comes in that moment.
  const args = ["-displayfd", "3", "-screen", "0", "1280x900x24", "-nolisten", "tcp", "-noreset"];
  const server = spawn("Xvfb", args, { stdio: ["ignore", "ignore", "ignore", "pipe"] });
  const [number] = (await once(server.stdio[3] as Readable, "data")) as [Buffer];
  return { name: `:${number.toString().trim()}`, end: () => void server.kill() };
}
