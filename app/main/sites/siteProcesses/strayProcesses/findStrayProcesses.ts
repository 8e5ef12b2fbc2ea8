import { basename, sep } from "node:path";
import type { RunningProcess } from "./listProcesses.ts";

/** Servers installed on the system. If one serves our sites, its command line contains our configuration's path. */
const servers = /^(nginx|httpd|apache2|mysqld|mariadbd|php-fpm)/;
/** Programs that run the script in their first argument. */
const interpreters = /^((node|php|python|perl|sh|bash|dash)[\d.]*|ld-linux.*)$/;

/**
 * Returns the processes that serve sites from the given folders, and everything that they have started. Ignores
 * processes that are newer than the asking process, and its own ancestors. It is not enough that a command line
 * contains one of the folders: an editor may have a site's file open, and a user may run a site's PHP in a terminal.
 */
export function findStrayProcesses(
  processes: RunningProcess[],
  serviceFolders: string[],
  askingPid = process.pid,
): RunningProcess[] {
  const byPid = new Map(processes.map((each) => [each.pid, each]));
  const asking = byPid.get(askingPid);
  if (!asking) return [];
  const line = new Set<RunningProcess>();
  for (let each: RunningProcess | undefined = asking; each && !line.has(each); each = byPid.get(each.parentPid)) {
    line.add(each);
  }

  // Start times are rounded, so a server that was started just before us may have the same time.
  const isOurs = (each: RunningProcess) =>
    each.startedAt <= asking.startedAt && !each.isInTerminal && runsFrom(serviceFolders, each);
  const strays = new Set(processes.filter((each) => !line.has(each) && isOurs(each)));
  // The loop also visits the processes that are added to the set here.
  for (const stray of strays) {
    for (const each of processes) {
      // A process that is older than its parent is not really its child: the parent's id was reused.
      if (each.parentPid === stray.pid && each.startedAt >= stray.startedAt && !line.has(each)) strays.add(each);
    }
  }
  return [...strays];
}

function runsFrom(folders: string[], { executable, commandLine }: RunningProcess): boolean {
  const startsInside = (text: string) => folders.some((folder) => text.startsWith(folder + sep));
  if (startsInside(executable) || startsInside(commandLine)) return true;
  const name = basename(executable || commandLine.split(" ", 1)[0]!);
  if (servers.test(name)) return folders.some((folder) => commandLine.includes(folder + sep));
  return interpreters.test(name) && startsInside(commandLine.replace(/^\S+ (-\S+ )*/, ""));
}
