import { readFileSync } from "node:fs";
import { delimiter } from "node:path";
import { execPromise } from "../../../node/commands/execPromise.ts";
import { sudo } from "../../../node/elevation/sudo.ts";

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

export async function setNginxBindCap(nginxPath: string): Promise<void> {
  const { stderr } = await sudo("setcap", ["cap_net_bind_service=+ep", nginxPath]);
  if (stderr) throw new Error("Unable to setcap on nginx.", { cause: stderr });
}
