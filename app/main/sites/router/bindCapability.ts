import { readFileSync } from "node:fs";
import { readFile } from "node:fs/promises";
import { delimiter } from "node:path";
import { execPromise } from "../../../node/commands/execPromise.ts";
import { installAsRoot, moveToTarget } from "../../../node/elevation/installAsRoot.ts";

/** On Linux a program of an ordinary user may listen on the web's ports only after an administrator has said so. */
export async function doesNginxNeedBindCap(nginxPath: string, ports: number[]): Promise<boolean> {
  if (process.platform !== "linux" || process.getuid!() === 0) return false;
  const firstFreePort = Number(readFileSync("/proc/sys/net/ipv4/ip_unprivileged_port_start", "utf8"));
  if (ports.every((port) => port >= firstFreePort)) return false;
  // Ordinary users often lack these folders on their path.
  const PATH = [process.env.PATH, "/usr/sbin", "/sbin"].join(delimiter);
  const capabilities = await execPromise("getcap", [nginxPath], { env: { ...process.env, PATH } });
  return !/cap_net_bind_service[+=]ep/.test(capabilities);
}

/** Gives the right to a copy that belongs to root, so that no other program of the user gets it by taking nginx's place. */
export async function setNginxBindCap(nginxPath: string): Promise<void> {
  const content = await readFile(nginxPath);
  const command = `chmod 755 file && setcap cap_net_bind_service=+ep file && ${moveToTarget}`;
  const { stderr } = await installAsRoot({ content, target: nginxPath, command });
  if (stderr) throw new Error("Unable to setcap on nginx.", { cause: stderr });
}
