import { execFileSync } from "node:child_process";
import { randomUUID } from "node:crypto";
import { readFile } from "node:fs/promises";
import type { MachineInfo } from "../../shared/processContext.ts";
import { orvelLogger } from "../../node/orvelLogger.ts";
import { UserData } from "../platform/app/UserData.ts";

const logger = orvelLogger.child({ thread: "main", class: "machineInfo" });

const recordName = "machine-info";

function makeMachineId(): string {
  if (process.platform === "darwin") {
    const registry = execFileSync("/usr/sbin/ioreg", ["-rd1", "-c", "IOPlatformExpertDevice"], {
      encoding: "utf8",
      timeout: 5000,
    });
    const id = /"IOPlatformUUID" = "([^"]+)"/.exec(registry)?.[1];
    if (id) return id;
  }
  return randomUUID();
}

/** `NAME="Debian GNU/Linux"` becomes `name`: `Debian GNU/Linux`. */
export function parseOsRelease(text: string): Record<string, string> {
  const lines = text.matchAll(/^([A-Z_]+)=(["']?)(.*)\2$/gm);
  return Object.fromEntries([...lines].map(([, name = "", , value = ""]) => [name.toLowerCase(), value]));
}

/** Returns the identity of this machine. It is created at the first start and then kept. */
export function loadMachineInfo(): MachineInfo {
  const machineInfo = UserData.get<MachineInfo>(recordName, { id: null });
  if (!machineInfo.id) {
    machineInfo.id = makeMachineId();
    saveMachineInfo(machineInfo);
  }
  if (process.platform === "linux" && !machineInfo.os) void addDistribution(machineInfo);
  return machineInfo;
}

/** The application must start even if the disk is full. The next start determines the missing values again. */
export function saveMachineInfo(machineInfo: MachineInfo): void {
  try {
    UserData.set(recordName, machineInfo);
  } catch (error) {
    logger.error("What is known of this machine could not be stored.", { error });
  }
}

async function addDistribution(machineInfo: MachineInfo): Promise<void> {
  try {
    const { id, name, version_id, version_codename } = parseOsRelease(await readFile("/etc/os-release", "utf8"));
    machineInfo.os = Object.fromEntries(
      Object.entries({ id, name, release: version_id, codename: version_codename }).filter(([, value]) => value),
    ) as Record<string, string>;
    saveMachineInfo(machineInfo);
  } catch {
    // Some Linux distributions don't have this file. The next start tries again.
  }
}
