import { mkdirSync, readFileSync } from "node:fs";
import { homedir } from "node:os";
import { join } from "node:path";
import { replaceFile } from "../../node/files/replaceFile.ts";
import { runProgram } from "../../node/commands/runProgram.ts";

/**
 * Registers this program for links with this scheme. The system then starts it again with the link as its last
 * argument. On macOS only application bundles can own a scheme, so it has to be done when the application is packed.
 */
export async function registerScheme(scheme: string, productName: string, iconPath: string): Promise<void> {
  const command = [process.execPath, ...process.execArgv, ...process.argv.slice(1, 2)];
  if (process.platform === "linux") await registerForDesktops(scheme, productName, iconPath, command);
  if (process.platform === "win32") await registerInRegistry(scheme, command);
}

async function registerForDesktops(
  scheme: string,
  productName: string,
  iconPath: string,
  command: string[],
): Promise<void> {
  const folder = join(process.env.XDG_DATA_HOME || join(homedir(), ".local/share"), "applications");
  // The browser calls our windows so on Wayland. In the file of that name, desktops find what to show people instead.
  const name = "chrome-127.0.0.1__open-Default.desktop";
  const entry = [
    "[Desktop Entry]",
    "Type=Application",
    `Name=${productName}`,
    `Exec=${command.map(quoteForDesktopEntry).join(" ")} %u`,
    `Path=${escapeValue(process.cwd())}`,
    `Icon=${escapeValue(iconPath)}`,
    "NoDisplay=true",
    `MimeType=x-scheme-handler/${scheme};`,
    "",
  ].join("\n");
  const path = join(folder, name);
  if (readIfThere(path) === entry) return;
  mkdirSync(folder, { recursive: true });
  replaceFile(path, entry);
  await runProgram("xdg-mime", ["default", name, `x-scheme-handler/${scheme}`]);
}

async function registerInRegistry(scheme: string, command: string[]): Promise<void> {
  const key = `HKCU\\Software\\Classes\\${scheme}`;
  const line = [...command, "%1"].map((part) => `"${part}"`).join(" ");
  await runProgram("reg", ["add", key, "/f", "/v", "URL Protocol", "/d", ""]);
  await runProgram("reg", ["add", `${key}\\shell\\open\\command`, "/f", "/ve", "/d", line]);
}

/**
 * The desktop unescapes the value first and then the command line, so we escape in reverse order. Without a desktop,
 * `xdg-open` reads the entry itself and takes quotes for a part of the name, so they stand only where they must.
 */
function quoteForDesktopEntry(part: string): string {
  if (/^[\w\p{L}\p{M}./+@:,-]+$/u.test(part)) return part;
  const quoted = `"${part.replace(/["`$\\]/g, "\\$&")}"`;
  return escapeValue(quoted).replaceAll("%", "%%");
}

function escapeValue(value: string): string {
  return value.replaceAll("\\", "\\\\").replaceAll("\n", "\\n");
}

function readIfThere(path: string): string | null {
  try {
    return readFileSync(path, "utf8");
  } catch {
    return null;
  }
}
