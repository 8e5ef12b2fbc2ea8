import { expect, test } from "vitest";
import { findStrayProcesses } from "./findStrayProcesses.ts";
import { askPs, listProcesses, type RunningProcess } from "./listProcesses.ts";

const services = "/home/jo/.config/Orvel/vuzereror-services";
const run = "/home/jo/.config/Orvel/run";

function find(processes: Partial<RunningProcess>[], askingPid = 1000): number[] {
  const known = { parentPid: 1, startedAt: 10, executable: "", commandLine: "" };
  const asking = { ...known, pid: 1000, startedAt: 50 };
  const all = [asking, ...processes.map((each) => ({ ...known, pid: 2, ...each }))];
  return findStrayProcesses(all, [services, run], askingPid).map(({ pid }) => pid);
}

test.each([
  [true, `${services}/mysql-8.0.16+6/bin/linux/bin/mysqld`, "mysqld --defaults-file=x"],
  [true, `${services}/php-8.2.29+0/bin/linux/bin/php-fpm (deleted)`, "php-fpm: master process (x)"],
  [true, "", `nginx: master process ${services}/nginx-1.26.1+3/bin/linux/sbin/nginx -c x`],
  [true, "/usr/sbin/nginx", `nginx: master process /usr/sbin/nginx -c ${run}/router/conf/nginx.conf`],
  [true, "/usr/sbin/mariadbd", `/usr/sbin/mariadbd --defaults-file=${run}/abc/conf/mysql/my.cnf`],
  [true, "/usr/bin/node", `node --no-warnings ${services}/mailpit-1.24.1+0/bin/linux/mailpit --smtp 10001`],
  [false, "/usr/bin/vim", `vim ${run}/abc/conf/nginx/nginx.conf`],
  [false, "/usr/bin/tail", `tail -f ${run}/abc/logs/error.log`],
  [false, "/usr/share/code/code", "/usr/share/code/code /home/jo/Orvel Sites/blog"],
  [false, "/usr/bin/shotwell", `shotwell ${run}/abc/picture.png`],
  [false, "/usr/bin/node", `node /home/jo/copy.js ${run}`],
  [false, "/usr/bin/node", "node /work/orvelwp new blog --path /home/jo/Orvel Sites/blog"],
  [false, "/usr/sbin/nginx", "nginx: master process /usr/sbin/nginx"],
  [false, "/home/jo/.config/Orvel Beta/vuzereror-services/mysql-8.0.16+6/bin/mysqld", "mysqld"],
  [false, `${services}-old/mysqld`, `${services}-old/mysqld`],
])("%j: %s, called as %s", (isStray, executable, commandLine) => {
  expect(find([{ executable, commandLine }])).toEqual(isStray ? [2] : []);
});

const executable = `${services}/php-8.2.29+0/bin/linux/bin/php`;

test("a site's PHP that somebody runs in a terminal goes on", () => {
  expect(find([{ executable, isInTerminal: true }])).toEqual([]);
});

test("whatever a stray process has started goes with it", () => {
  expect(
    find([
      { pid: 5, executable },
      { pid: 6, parentPid: 5, startedAt: 11 },
      { pid: 7, parentPid: 6, startedAt: 60 },
      { pid: 8, parentPid: 5, startedAt: 9 },
    ]),
  ).toEqual([5, 6, 7]);
});

test("neither the asking process, what it descends from nor what is younger is stray", () => {
  const processes = [
    { pid: 5, executable },
    { pid: 6, parentPid: 5, startedAt: 11, executable },
    { pid: 7, parentPid: 6, startedAt: 12, executable },
    { pid: 8, startedAt: 13, executable },
  ];
  expect(find(processes, 7)).toEqual([]);
  expect(find([...processes, { pid: 9, startedAt: 12, executable }], 7)).toEqual([9]);
});

test.skipIf(process.platform === "win32")("this process is in the list, whichever way it is made", async () => {
  for (const processes of [await listProcesses(), await askPs()]) {
    const own = processes.find(({ pid }) => pid === process.pid);
    expect(own).toMatchObject({ parentPid: process.ppid, commandLine: expect.stringContaining("node") as string });
    const first = processes.find(({ pid }) => pid === 1);
    expect(own!.startedAt).toBeGreaterThan(first!.startedAt);
  }
});
