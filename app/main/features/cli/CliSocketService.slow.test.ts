import { once } from "node:events";
import { chownSync, existsSync, lstatSync, readFileSync, writeFileSync } from "node:fs";
import { connect, createServer, type Socket } from "node:net";
import { join } from "node:path";
import { text } from "node:stream/consumers";
import { setTimeout as delay } from "node:timers/promises";
import { afterEach, beforeEach, expect, test } from "vitest";
import { readLines } from "../../../shared/cli/NdjsonBuffer.ts";
import { execPromise } from "../../../node/commands/execPromise.ts";
import { UserData } from "../../platform/app/UserData.ts";
import { NodePtyService } from "./NodePtyService.ts";
import { CliHost } from "./testing/CliHost.ts";

let host: CliHost;
beforeEach(async () => {
  host = new CliHost();
  await host.service.start();
});
afterEach(() => host[Symbol.asyncDispose]());

interface Frame {
  type?: string;
  data?: string;
  exitCode?: number;
  ok?: boolean;
  error?: string;
}

/** A client that sends what it is told to, and reads what comes until the application ends the connection. */
class Client {
  readonly connection: Socket = connect(host.connectionInfo.socketPath);

  request(request: object): void {
    this.send({ token: host.connectionInfo.token, ...request });
  }

  send(...frames: object[]): void {
    this.connection.write(frames.map((frame) => `${JSON.stringify(frame)}\n`).join(""));
  }

  async frames(): Promise<Frame[]> {
    const frames: Frame[] = [];
    for await (const line of readLines(this.connection)) frames.push(JSON.parse(line) as Frame);
    this.connection.destroy();
    return frames;
  }

  /** The whole output, and how it ended. */
  async output(): Promise<{ stdout: string; stderr: string; last: Frame | undefined }> {
    const frames = await this.frames();
    const join = (type: string) => frames.map((frame) => (frame.type === type ? frame.data : "")).join("");
    return { stdout: join("stdout"), stderr: join("stderr"), last: frames.at(-1) };
  }
}

async function ask(cmd: string, args: string[] = [], flags?: object): Promise<unknown> {
  const client = new Client();
  client.request({ cmd, args, flags });
  return (await client.frames())[0];
}

/** Runs a script of the shell as `cli` does, on pipes. */
function run(script: string, site = "Blog"): Client {
  const client = new Client();
  client.request({ cmd: "cli", args: [site, "/bin/sh", "-c", script], flags: { tty: false } });
  return client;
}

const isAlive = (pidFile: string) => {
  try {
    return process.kill(Number(readFileSync(join(host.home, pidFile), "utf8")), 0);
  } catch {
    return false;
  }
};

test("only who has the token is answered, and nonsense gets a clear answer", async () => {
  const { token } = host.connectionInfo;
  expect(token).toMatch(/^[A-Za-z0-9+/]{128}$/);
  const cases: [line: string, error: string][] = [
    ["list", "Malformed request."],
    ["null", "Malformed request."],
    ["{}", "Invalid auth token."],
    ['{"token":7,"cmd":"list"}', "Invalid auth token."],
    [`{"token":"${token.slice(1)}-","cmd":"list"}`, "Invalid auth token."],
    [`{"token":"${token}","cmd":"lost"}`, "Unknown command: lost"],
    [`{"token":"${token}","cmd":"info","args":"constructor"}`, "A site name is required."],
    [`{"token":"${token}","cmd":"info","args":["constructor"]}\r`, 'No site found matching "constructor".'],
  ];
  for (const [line, error] of cases) {
    const client = new Client();
    // As a script that has said all: it still gets the answer.
    client.connection.end(`${line}\n${line}\n`);
    expect(await client.frames()).toEqual([{ ok: false, error }]);
  }
});

test("start and stop reach the sites for which that makes sense; the others are named as skipped", async () => {
  expect(await ask("start-all")).toEqual({
    ok: true,
    data: [
      { id: "site-0", name: "Blog", action: "skipped", status: "running" },
      { id: "site-1", name: "Shop", action: "started" },
      { id: "site-2", name: "Café", action: "skipped", status: "exporting" },
    ],
  });
  expect(await ask("stop-all")).toMatchObject({
    data: [{ action: "stopped" }, { action: "skipped" }, { action: "skipped", status: "exporting" }],
  });
  expect(await ask("start", ["Shop"])).toEqual({ ok: true, data: { id: "site-1", name: "Shop", status: "starting" } });
  expect(await ask("stop", ["site-0"])).toMatchObject({ ok: true, data: { name: "Blog", status: "stopping" } });
  expect(host.changes).toEqual([["site-1"], ["site-0"], ["site-1"], ["site-0"]]);

  // Nothing to do, and nothing that could be done without harm.
  expect(await ask("start", ["Blog"])).toMatchObject({ ok: true });
  for (const cmd of ["start", "stop"]) {
    expect(await ask(cmd, ["Café"])).toMatchObject({ ok: false, error: expect.stringContaining("busy") as string });
  }
  host.statuses["site-1"] = "running";
  expect(await ask("start-all")).toMatchObject({ ok: true });
  expect(host.changes).toHaveLength(4);
});

test("of a program that fails, a client reads its reason and not its command line", async () => {
  host.change = () => execPromise("/bin/sh", ["-c", "echo 'Error: No port.' >&2; exit 1 # secret"]);
  expect(await ask("start", ["Shop"])).toEqual({ ok: false, error: "No port." });

  // Only its database has started then.
  host.change = async () => {};
  host.missingServices.push({ name: "php", version: "8.2.29", role: "php" });
  const error = `Site "Shop" can't run yet. PHP 8.2.29 is not available.`;
  expect(await ask("start", ["Shop"])).toEqual({ ok: false, error });
  // Its servers have started before their packages went.
  expect(await ask("start", ["Blog"])).toMatchObject({ ok: true });
  expect(await ask("start-all")).toMatchObject({
    data: expect.arrayContaining([{ id: "site-1", name: "Shop", action: "skipped", status: "stalled" }]) as unknown,
  });
});

test("usage events tell what ran and how it ended, but nothing that the user has typed", async () => {
  await ask("list", [], { full: true, wpPassword: "secret" });
  await ask("info", ["Nowhere"]);
  await run("exit 3").frames();
  expect(host.usage).toEqual([
    {
      command: "list",
      command_scope: "bulk",
      site_count: 3,
      flags_passed: ["full"],
      status: "success",
      exit_code: 0,
      duration_ms: expect.any(Number) as number,
    },
    expect.objectContaining({ command_scope: "single", site_count: 1, status: "failure", exit_code: 1 }),
    expect.objectContaining({ command: "cli", status: "failure", exit_code: 3, flags_passed: [] }),
  ]);
});

test("the socket and its record are the user's alone, replace those of a crash and are gone at the end", async () => {
  const { socketPath, token } = host.connectionInfo;
  const recordPath = UserData.getPath("cli-connection-info");
  expect(lstatSync(socketPath).mode & 0o777).toBe(0o600);
  expect(lstatSync(recordPath).mode & 0o777).toBe(0o600);
  await expect(host.service.start()).rejects.toThrow("CLI socket server already started.");

  await host.service.onDestroy();
  expect([socketPath, recordPath].filter(existsSync)).toEqual([]);
  const leftovers = [socketPath, join(host.home, "orvel-cli-0123456789ab.sock")];
  for (const path of leftovers) writeFileSync(path, "left behind");
  await host.service.start();
  expect(host.connectionInfo).toEqual({ socketPath, token: expect.not.stringContaining(token) as string });
  expect(leftovers.filter(existsSync)).toEqual([socketPath]);
});

test.runIf(process.getuid?.() === 0)("places that another user has taken are left to them, however many", async () => {
  const taken: string[] = [];
  for (let count = 0; count < 2; count++) {
    const { socketPath } = host.connectionInfo;
    await host.service.onDestroy();
    writeFileSync(socketPath, "theirs");
    chownSync(socketPath, 65_534, 65_534);
    taken.push(socketPath);
    await host.service.start();
    expect(taken).not.toContain(host.connectionInfo.socketPath);
    expect(await ask("list")).toMatchObject({ ok: true });
  }
  expect(taken.map((path) => readFileSync(path, "utf8"))).toEqual(["theirs", "theirs"]);
});

test("another edition that runs keeps its place", async () => {
  const { socketPath } = host.connectionInfo;
  await host.service.onDestroy();
  await using other = createServer((connection) => {
    connection.on("error", () => undefined).end("other");
  }).listen(socketPath);
  await once(other, "listening");
  await host.service.start();
  expect(await ask("list")).toMatchObject({ ok: true });
  await host.service.onDestroy();
  expect(await text(connect(socketPath))).toBe("other");
});

test("a program on pipes gets the input that came with the request, and its end", async () => {
  const client = new Client();
  const { token } = host.connectionInfo;
  const lines = [
    { token, cmd: "cli", args: ["Blog", "/bin/sh", "-c", "cat; echo problem >&2; exit 4"], flags: { tty: false } },
    { type: "stdin", data: "für " },
    { type: "news" },
    { type: "stdin", data: "alle" },
    { type: "stdin-end" },
  ].map((frame) => JSON.stringify(frame));
  const bytes = Buffer.from(`${[...lines.slice(0, 3), "no json", ...lines.slice(3)].join("\n")}\n`);
  const inCharacter = bytes.indexOf("ü") + 1;
  client.connection.write(bytes.subarray(0, inCharacter));
  await delay(50);
  client.connection.write(bytes.subarray(inCharacter));
  expect(await client.output()).toEqual({
    stdout: "für alle",
    stderr: "problem\n",
    last: { type: "done", exitCode: 4 },
  });
});

test.each([
  ["is killed", "kill -9 $$", "", { type: "done", exitCode: 1 }],
  ["reads no input", "exec 0<&-; sleep 0.3; echo done", "done\n", { type: "done", exitCode: 0 }],
])("a program that %s ends the session like any other", async (_name, script, stdout, last) => {
  const client = run(script);
  client.send({ type: "stdin", data: "x".repeat(1_000_000) }, { type: "stdin-end" });
  expect(await client.output()).toMatchObject({ stdout, last });
});

test("what can't be run says why", async () => {
  const client = new Client();
  client.request({ cmd: "cli", args: ["Blog", "/no/such/program"], flags: { tty: false } });
  expect(await client.output()).toMatchObject({
    stderr: expect.stringMatching(/^Failed to start WP-CLI: .*ENOENT\n$/) as string,
    last: { type: "done", exitCode: 1 },
  });
  expect(await run("true", "Shop").frames()).toEqual([
    { ok: false, error: 'Site "Shop" is not running. Start it first with: orvelwp start "Shop"' },
  ]);
});

test("a program waits for a slow reader, and nothing of its output is lost", async () => {
  const client = run("head -c 30000000 /dev/zero | tr '\\0' x; touch finished");
  client.connection.pause();
  await delay(1000);
  expect(existsSync(join(host.home, "finished"))).toBe(false);
  const { stdout } = await client.output();
  expect(stdout).toHaveLength(30_000_000);
});

test.each([
  ["that only works", ""],
  ["that doesn't take its input", "x".repeat(5_000_000)],
])("a client that leaves takes its program %s along, with all that it has started", async (_name, data) => {
  const client = run("sleep 60 & echo $! > child; echo $$ > parent; wait");
  client.send({ type: "stdin", data }, { type: "stdin", data });
  await expect.poll(() => [isAlive("child"), isAlive("parent")]).toEqual([true, true]);
  client.connection.destroy();
  await expect.poll(() => [isAlive("child"), isAlive("parent")]).toEqual([false, false]);
});

test.each([
  ["on pipes", false],
  ["in a terminal", true],
])("a client that leaves while output waits for it keeps nothing open %s", async (_name, tty) => {
  const client = new Client();
  client.request({ cmd: "cli", args: ["Blog", "/bin/sh", "-c", "echo $$ > parent; yes"], flags: { tty } });
  await expect.poll(() => isAlive("parent")).toBe(true);
  await delay(500);
  client.connection.destroy();
  await expect.poll(() => host.usage).toHaveLength(1);
});

/** Runs a script of the shell for someone at a terminal. */
function runInTerminal(script: string, flags?: object): Client {
  const client = new Client();
  client.request({ cmd: "cli", args: ["Blog", "/bin/sh", "-c", script], flags });
  return client;
}

test("a terminal has the asked size, takes keys, and tells of a killed program", async () => {
  const sized = runInTerminal("stty size; read line; echo $TERM-$line; kill -9 $$", { cols: 100, rows: 30 });
  sized.send({ type: "stdin-end" }, { type: "stdin", data: "ä\r" });
  const { stdout, last } = await sized.output();
  expect(stdout).toContain("30 100\r\n");
  expect(stdout).toContain("xterm-256color-ä\r\n");
  expect(last).toEqual({ type: "done", exitCode: 1 });

  const { stdout: standard } = await runInTerminal("stty size", { cols: "100" }).output();
  expect(standard).toBe("24 80\r\n");
});

test("a slow terminal gets the last words of a program that has long ended", async () => {
  const session = await new NodePtyService(host).spawn({
    command: "/bin/sh",
    args: ["-c", "echo the end; touch finished"],
    env: {},
    cwd: host.home,
    cols: 80,
    rows: 24,
  });
  let output = "";
  session.onData((data) => (output += data.toString()));
  const end = new Promise((resolve) => session.onExit(resolve));
  session.pause();
  await expect.poll(() => existsSync(join(host.home, "finished"))).toBe(true);
  await delay(500);
  session.resume();
  expect(await end).toEqual({ exitCode: 0 });
  expect(output).toBe("the end\r\n");
});
