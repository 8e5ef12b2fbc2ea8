import { existsSync } from "node:fs";
import { homedir } from "node:os";
import { join } from "node:path";

/** `bundleName` is the name of an application bundle, such as `iTerm.app`. */
export function hasMacOsApplication(bundleName: string): boolean {
  return ["/Applications", join(homedir(), "Applications")].some((folder) => existsSync(join(folder, bundleName)));
}

/** Returns the command that runs a script in a new window of a terminal application. */
export function osascriptShellEntry(terminal: string, scriptPath: string): { command: string; args: string[] } {
  const [application, script] = [terminal, scriptPath].map((text) =>
    // Escape the text for the shell, then for AppleScript.
    text.replace(/[^\w/.:@%+,=\u0080-\uffff-]/g, "\\$&").replace(/[\\"]/g, "\\$&"),
  );
  const lines = [
    `tell application "${application}"`,
    `if not application "${application}" is running then launch`,
    `do shell script "chmod +x ${script}"`,
    `do script "${script}"`,
    "activate",
    "end tell",
  ];
  return { command: "osascript", args: lines.flatMap((line) => ["-e", line]) };
}
