import { sudo } from "./sudo.ts";

/**
 * Gives a folder and everything in it the permissions of its parent folder. Needed on drives other than the system
 * drive, where files may belong to another user.
 */
export async function resetWindowsPermissions(path: string): Promise<void> {
  if (process.platform !== "win32" || !path) return;
  const systemDrive = process.env.SystemDrive ?? "C:";
  if (path[0]!.toLowerCase() !== systemDrive[0]?.toLowerCase()) await sudo("icacls", [path, "/reset", "/T"]);
}
