import { spawnSync } from "node:child_process";

/**
 * Returns a launcher that runs a program as an ordinary user. For an ordinary user that is none; root becomes one in a
 * user namespace. Returns nothing if the system doesn't allow that.
 */
export function findOrdinaryUser(): string[] | undefined {
  if (process.getuid?.() !== 0) return [];
  const launcher = ["unshare", "--user", "--map-user=1000", "--map-group=1000"];
  const { status } = spawnSync(launcher[0]!, [...launcher.slice(1), "true"]);
  return status === 0 ? launcher : undefined;
}
