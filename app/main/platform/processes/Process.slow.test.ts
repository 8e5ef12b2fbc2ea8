import { spawn, spawnSync } from "node:child_process";
import { once } from "node:events";
import { existsSync, mkdtempSync, readFileSync, rmSync, symlinkSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { Process, type ProcessOptions } from "./Process.ts";

let folder: string;
let log: string;
let started: Process[];

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "orvel-process-"));
  log = join(folder, "log");
  started = [];
});
afterEach(async () => {
  await Promise.all(started.map((each) => each.stop()));
  rmSync(folder, { recursive: true });
});

/** Runs a script that can write to the test's log. */
function run(script: string, options: Partial<ProcessOptions> = {}): Process {
  const args = ["-c", script.replaceAll("LOG", log)];
  const server = new Process({ name: "server", binPath: "/bin/sh", args, ...options });
  started.push(server);
  return server;
}

const readLog = () => readFileSync(log, "utf8").trim().split("\n");
const whenLogged = (lines: number) => expect.poll(readLog).toHaveLength(lines);

async function readPid({ childProcess }: Process): Promise<number> {
  await childProcess!.hasStarted;
  return childProcess!.pid!;
}

/** A process that has ended but is still in the process list doesn't count as running. */
function isRunning(pid: string | number): boolean {
  const { stdout } = spawnSync("ps", ["-o", "stat=", "-p", String(pid)], { encoding: "utf8" });
  return /^[^Z]/.test(stdout.trim());
}

test("a program that ends again and again is started four times in all", async () => {
  const onError = vi.fn<(standardError: string) => void>();
  const server = run("echo run >> LOG; echo oops >&2", { onError });
  await expect.poll(() => server.errored).toBe(true);
  expect(server).toMatchObject({ restarts: 3, childProcess: null });
  expect(readLog()).toHaveLength(4);
  expect(onError.mock.calls).toEqual([["oopsoopsoopsoops"]]);

  await server.start();
  await expect.poll(() => server.errored).toBe(true);
  expect(readLog()).toHaveLength(5);
});

test("a program can wait for its start, and one that is stopped meanwhile never runs", async () => {
  const { promise: startsAfter, resolve: begin } = Promise.withResolvers<void>();
  const [stopped] = [run("echo stopped >> LOG", { startsAfter }), run("echo run >> LOG; sleep 9", { startsAfter })];
  await stopped.stop();
  expect(existsSync(log)).toBe(false);
  begin();
  await whenLogged(1);
  // After a crash, it would start again by now.
  await delay(700);
  expect(readLog()).toEqual(["run"]);
});

test("a program that ends now and then is always started again", async () => {
  const server = run("echo run >> LOG; sleep 0.2", { autoRestartMaxTries: 1, autoRestartTryTimeout: 100 });
  await whenLogged(4);
  expect(server.errored).toBe(false);
});

test("a program that is not there shows as an error", async () => {
  const onError = vi.fn<(standardError: string) => void>();
  const server = run("", { binPath: join(folder, "gone"), onError });
  await expect.poll(() => server.errored).toBe(true);
  expect(onError).toHaveBeenCalledWith("");
  await expect(server.stats()).rejects.toThrow("No child process to retrieve stats for.");
});

test("a program that comes later can be started then", async () => {
  const binPath = join(folder, "late");
  const server = run("sleep 60", { binPath });
  await server.stop();
  symlinkSync("/bin/sh", binPath);
  await server.start();
  const pid = await readPid(server);
  expect(isRunning(pid)).toBe(true);
  await server.stop();
  expect(isRunning(pid)).toBe(false);
});

test("with a program ends all that it has started", async () => {
  const server = run("sleep 60 & echo $! >> LOG; (sleep 60 & echo $! >> LOG); wait");
  await whenLogged(2);
  await expect(server.start()).rejects.toThrow("Existing child process already running.");
  expect((await server.stats()).memory).toBeGreaterThan(0);
  await server.stop();
  expect(readLog().filter(isRunning)).toEqual([]);
});

test("a stopped program does not come back, even when it was just to be started again", async () => {
  const server = run("echo run >> LOG");
  await expect.poll(() => server.childProcess).toBeNull();
  await server.stop();
  await delay(700);
  expect(readLog()).toHaveLength(1);
});

test("a killed server is replaced although its worker lives on", async () => {
  const server = run("sleep 60 & echo $! >> LOG; wait");
  await whenLogged(1);
  server.childProcess!.kill("SIGKILL");
  await whenLogged(2);
  expect(readLog().map(isRunning)).toEqual([false, true]);
});

test("when the process that starts the programs dies, they are replaced", async () => {
  const server = run("echo $PPID >> LOG; exec sleep 60");
  await whenLogged(1);
  const pid = await readPid(server);
  process.kill(Number(readLog()[0]), "SIGKILL");
  await whenLogged(2);
  expect(isRunning(pid)).toBe(false);
  expect(isRunning(await readPid(server))).toBe(true);
});

test("a program that does not listen gets ten seconds", async () => {
  const server = run("trap 'echo asked >> LOG' TERM; echo ready >> LOG; while :; do sleep 0.1; done");
  await whenLogged(1);
  const pid = await readPid(server);
  const startMs = performance.now();
  await Promise.all([server.stop(), server.stop()]);
  expect(performance.now() - startMs).toBeGreaterThan(9900);
  expect(readLog()).toContain("asked");
  expect(isRunning(pid)).toBe(false);
});

test("what a program writes is read, also when nobody wants it", async () => {
  run("yes | head -c 5000000; echo written >> LOG; sleep 60", { stdioLogging: { stdout: null, stderr: null } });
  await expect.poll(readLog).toEqual(["written"]);
});

/** Starts a process that runs a server and the given code. */
async function startApplication(code = "") {
  const module = JSON.stringify(new URL("Process.ts", import.meta.url).href);
  const script = `
    import { Process } from ${module};
    const server = new Process({ binPath: "/bin/sleep", args: ["60"] });
    ${code}
    await server.childProcess.hasStarted;
    console.log("pid", server.childProcess.pid);`;
  const env = { ...process.env, ORVELWP_LOG_LEVEL: "error" };
  const application = spawn(process.execPath, ["--input-type=module", "--eval", script], { env });
  const [output] = (await once(application.stdout, "data")) as [Buffer];
  const serverPid = /\d+/.exec(output.toString())![0];
  return { application, serverPid };
}

test.each([
  ["exits", "process.exit()"],
  ["is killed", "process.kill(process.pid, 'SIGKILL')"],
])("when the application %s, its servers end", async (_, code) => {
  const { application, serverPid } = await startApplication(`process.stdin.once("data", () => ${code});`);
  expect(isRunning(serverPid)).toBe(true);
  application.stdin.write("end");
  await once(application, "exit");
  await expect.poll(() => isRunning(serverPid)).toBe(false);
});

test("a command that is at work when the application is killed may finish", async () => {
  const module = JSON.stringify(new URL("execLaunched.ts", import.meta.url).href);
  const script = `
    import { execLaunched } from ${module};
    await execLaunched("/bin/sh", ["-c", "echo begun >> ${log}; sleep 1; echo done >> ${log}"], {});`;
  const application = spawn(process.execPath, ["--input-type=module", "--eval", script], { stdio: "ignore" });
  await whenLogged(1);
  application.kill("SIGKILL");
  await whenLogged(2);
  expect(readLog()).toEqual(["begun", "done"]);
});

test("an interrupt ends the servers first, unless the application answers it", async () => {
  const { application, serverPid } = await startApplication("process.once('SIGINT', () => console.log('Sure?'));");
  application.kill("SIGINT");
  await once(application.stdout, "data");
  await delay(100);
  expect(isRunning(serverPid)).toBe(true);

  application.kill("SIGINT");
  expect(await once(application, "exit")).toEqual([130, null]);
  expect(isRunning(serverPid)).toBe(false);
});
