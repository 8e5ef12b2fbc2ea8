import { execFile } from "node:child_process";
import { promisify } from "node:util";

interface InstalledProgram {
  DisplayName: string | null;
  DisplayVersion: string | null;
}

const antivirusNames = [
  "BitDefender",
  "Zonealarm",
  "Kaspersky",
  "AVG",
  "McAfee",
  "Norton",
  "Webroot SecureAnywhere",
  "Trend Micro",
  "Malwarebytes",
  "Sophos",
].map((name) => name.toLowerCase());

async function listInstalledPrograms(): Promise<InstalledProgram[]> {
  const folders = ["HKLM:\\Software", "HKLM:\\Software\\WOW6432Node", "HKCU:\\Software"];
  const keys = folders.map((folder) => `'${folder}\\Microsoft\\Windows\\CurrentVersion\\Uninstall\\*'`).join(",");
  const script = `ConvertTo-Json -InputObject @(Get-ItemProperty ${keys} -ErrorAction SilentlyContinue | Select-Object DisplayName,DisplayVersion)`;
  const { stdout } = await promisify(execFile)("powershell.exe", ["-NoProfile", "-Command", script], {
    timeout: 30_000,
    maxBuffer: 10_000_000,
    windowsHide: true,
  });
  return JSON.parse(stdout) as InstalledProgram[];
}

/** Returns the antivirus products on this machine, which often cause failures of local servers. Windows only. */
export async function detectAntivirus(
  platform = process.platform,
  listPrograms = listInstalledPrograms,
): Promise<{ name: string; version: string | null }[]> {
  if (platform !== "win32") return [];
  return (await listPrograms()).flatMap(({ DisplayName: name, DisplayVersion: version }) => {
    const lowerCase = name?.toLowerCase();
    const isAntivirus = lowerCase && (antivirusNames.includes(lowerCase) || lowerCase.includes("virus"));
    return name && isAntivirus ? [{ name, version }] : [];
  });
}
