import { basename, sep } from "node:path";
import type { RunningProcess } from "./listProcesses.ts";

/** Programs of the system that may serve our sites, known by the configuration that they were given. */
const servers = /^(nginx|httpd|apache2|mysqld|mariadbd|php-fpm)/;
/** Programs that run what their first argument names. */
const interpreters = /^((node|php|python|perl|sh|bash|dash)[\d.]*|ld-linux.*)$/;

/**
 * The processes that serve sites out of the given folders, with all that they have started. None that is younger than
 * the asking process counts, nor one that it descends from. Naming a folder is not enough: an editor that has a file of
 * a site open is none of ours, and neither is what somebody runs with a site's PHP in a terminal.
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

  // Systems count in steps: a server that was started just before may show the same time.
  const isOurs = (each: RunningProcess) =>
    each.startedAt <= asking.startedAt && !each.isInTerminal && runsFrom(serviceFolders, each);
  const strays = new Set(processes.filter((each) => !line.has(each) && isOurs(each)));
  // The loop also comes to those that it adds.
  for (const stray of strays) {
    for (const each of processes) {
      // An older process can't be a child: its parent's id has been given away again.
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
