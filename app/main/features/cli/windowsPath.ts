import { join } from "node:path";
import type { Logger } from "../../../shared/logging.ts";
import { execPromise } from "../../../node/commands/execPromise.ts";

// The scripts get the folder through the environment, so that no character in it can change them.

const addScript = `
$folder = $env:ORVELWP_INSTALL_PATH
$path = [Environment]::GetEnvironmentVariable('Path', 'User')
$entries = @("$path".Split(';') | Where-Object { $_ -ne '' })
if ($entries -notcontains $folder) {
  $newPath = if ($entries.Count -eq 0) { $folder } else { $path.TrimEnd(';') + ';' + $folder }
  [Environment]::SetEnvironmentVariable('Path', $newPath, 'User')
}`;

const removeScript = `
$path = [Environment]::GetEnvironmentVariable('Path', 'User')
$entries = @("$path".Split(';') | Where-Object { $_ -ne $env:ORVELWP_INSTALL_PATH })
[Environment]::SetEnvironmentVariable('Path', ($entries -join ';'), 'User')`;

/** Lets new terminals find the programs in a folder. A failure is only logged. */
export async function addToWindowsPath(folder: string, logger: Logger): Promise<void> {
  await runScript(addScript, folder).catch((error: unknown) =>
    logger.warn(`Failed to add Orvel CLI directory to Windows PATH: ${String(error)}`),
  );
}

export async function removeFromWindowsPath(folder: string, logger: Logger): Promise<void> {
  await runScript(removeScript, folder).catch((error: unknown) =>
    logger.warn(`Failed to remove Orvel CLI dir from Windows PATH: ${String(error)}`),
  );
}

/** Uses the full path: on the search path, another program of this name could come first. */
async function runScript(script: string, folder: string): Promise<void> {
  const { SystemRoot = "C:\\Windows" } = process.env;
  const powershell = join(SystemRoot, "System32", "WindowsPowerShell", "v1.0", "powershell.exe");
  const env = { ...process.env, ORVELWP_INSTALL_PATH: folder };
  await execPromise(powershell, ["-NoProfile", "-Command", script], { env });
}
