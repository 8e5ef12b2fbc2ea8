/*
 * Asks PowerShell for the browsers in the registry and turns its JSON into names and program
 * paths. A failed query and unreadable output are logged separately, and both give an empty list,
 * so the caller needs no error handling.
 */
import type { InstalledBrowser } from "../../../shared/types/InstalledBrowser.ts";
import { execPromise } from "../../../node/commands/execPromise.ts";
import { orvelLogger } from "../../../node/orvelLogger.ts";

interface RegisteredBrowser {
  Name: string;
  Command: string | null;
}

const logger = orvelLogger.child({ thread: "main", class: "BrowserManagerService" });

/** Lists the browsers from which Windows lets the user choose. */
const listRegistered = `
$seen = @{}
$found = @()
foreach ($root in 'HKLM:\\SOFTWARE', 'HKCU:\\SOFTWARE', 'HKLM:\\SOFTWARE\\WOW6432Node') {
  foreach ($key in Get-ChildItem "$root\\Clients\\StartMenuInternet" -ErrorAction SilentlyContinue) {
    $name = $key.GetValue('')
    if (-not $name) { $name = $key.PSChildName }
    if (-not $name -or $seen.ContainsKey($name)) { continue }
    $seen[$name] = $true
    $command = Get-Item "$($key.PSPath)\\shell\\open\\command" -ErrorAction SilentlyContinue
    $found += @{ Name = "$name"; Command = if ($command) { "$($command.GetValue(''))" } else { '' } }
  }
}
[Console]::OutputEncoding = [Text.Encoding]::UTF8
ConvertTo-Json -Compress -InputObject @($found)`;

export async function findWindowsBrowsers(): Promise<InstalledBrowser[]> {
  let output: string;
  try {
    // `-EncodedCommand` expects Base64 of UTF-16LE text. This way the quotes and line breaks of
    // the script need no escaping on the command line.
    const script = Buffer.from(listRegistered, "utf16le").toString("base64");
    output = await execPromise("powershell", ["-NoProfile", "-NonInteractive", "-EncodedCommand", script]);
  } catch (error) {
    logger.warn("Failed to query registered browsers from registry", { error });
    return [];
  }
  try {
    return readRegistered(JSON.parse(output || "[]") as RegisteredBrowser | RegisteredBrowser[]);
  } catch (error) {
    logger.warn("Failed to parse registered browsers JSON", { error });
    return [];
  }
}

/**
 * Wrapping and flattening accepts a single object as well as a list. The first entry with a name
 * wins, in the order in which the script visits the registry.
 */
function readRegistered(registered: RegisteredBrowser | RegisteredBrowser[]): InstalledBrowser[] {
  const byName = new Map<string, InstalledBrowser>();
  for (const { Name: name, Command: command } of [registered].flat()) {
    if (!name || byName.has(name) || /internet explorer/i.test(name)) continue;
    // The command may go on with options and a placeholder for the address.
    const program = /^"?([^"]+\.exe)/i.exec(command ?? "")?.[1];
    // `"C:\Programs\Quoted Browser\quoted.exe" --single "%1"` becomes the path without quotes, and
    // `C:\plain.exe -url %1` becomes `C:\plain.exe`. Without an `.exe` the whole command is taken,
    // and without a command the name.
    byName.set(name, { name, appId: program ?? (command?.trim() || name) });
  }
  return [...byName.values()];
}
