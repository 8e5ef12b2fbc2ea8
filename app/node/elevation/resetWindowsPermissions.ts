import { sudo } from "./sudo.ts";

/**
 * Gives a folder and all in it the rights of the folder above. Needed on other drives than the system's, where files
 * may belong to somebody else.
 */
export async function resetWindowsPermissions(path: string): Promise<void> {
  if (process.platform !== "win32" || !path) return;
  const systemDrive = process.env.SystemDrive ?? "C:";
  if (path[0]!.toLowerCase() !== systemDrive[0]?.toLowerCase()) await sudo("icacls", [path, "/reset", "/T"]);
}
