import { type ChildProcessWithoutNullStreams, spawn } from "node:child_process";
import { once } from "node:events";
import { chownSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { createServer, type Server, type Socket } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { text } from "node:stream/consumers";
import { spawn as spawnTerminal } from "@lydell/node-pty";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { readLines } from "../shared/cli/NdjsonBuffer.ts";
import { sendCommand } from "./ipcClient.ts";

const program = join(import.meta.dirname, "orvelwp.js");

let home: string;
/** What the application gets, a line for each frame. */
let received: Record<string, unknown>[];
let server: Server | undefined;

beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), "orvel-client-"));
  mkdirSync(join(home, "Orvel"));
  received = [];
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllEnvs();
  server?.close();
  server = undefined;
  rmSync(home, { recursive: true });
});

/** Listens as the application does, and answers each frame as told. */
async function listen(answer: (connection: Socket, frame: Record<string, unknown>) => void): Promise<string> {
  const socketPath = join(home, "socket");
  server = createServer((connection) => {
    connection.on("error", () => undefined);
    void (async () => {
      for await (const line of readLines(connection)) {
        const frame = JSON.parse(line) as Record<string, unknown>;
        received.push(frame);
        answer(connection, frame);
      }
    })().catch(() => undefined);
  });
  await once(server.listen(socketPath), "listening");
  writeRecord("cli-connection-info", { socketPath, token: "t" });
  return socketPath;
}

const listenAndReply = (...frames: unknown[]) =>
  listen((connection) => connection.end(frames.map((frame) => `${JSON.stringify(frame)}\n`).join("")));

function writeRecord(name: string, data: object): void {
  writeFileSync(join(home, "Orvel", `${name}.json`), JSON.stringify(data));
}

function start(args: string[], environment: NodeJS.ProcessEnv = {}): ChildProcessWithoutNullStreams {
  return spawn(process.execPath, [program, ...args], {
    env: {
      ...process.env,
      HOME: home,
      XDG_CONFIG_HOME: home,
      ORVELWP_USER_DATA_PATH: "",
      // Never the real application.
      ORVELWP_APP_BINARY: "/bin/false",
      ...environment,
    },
  });
}

async function finish(client: ChildProcessWithoutNullStreams) {
  const [stdout, stderr, [status]] = await Promise.all([
    text(client.stdout),
    text(client.stderr),
    once(client, "close") as Promise<[number]>,
  ]);
  return { status, stdout, stderr };
}

function run(args: string[], environment?: NodeJS.ProcessEnv) {
  const client = start(args, environment);
  client.stdin.end();
  return finish(client);
}

test.each([
  [[], 'You need to specify a command. Run "orvelwp --help" for usage.'],
  [["lost"], "Unknown command: lost"],
  [["start", "blog", "--all"], "Arguments all and site are mutually exclusive"],
  [["stop"], "Provide a site name or ID, or use --all."],
  [["start", "blog", "--json"], "Unknown option '--json'."],
  [["new", "blog", "--multisite", "yes"], "Option '--multisite' must be one of: no, subdirectory, subdomain"],
  [["cli", "blog", "plugin", "list"], "Did you mean: orvelwp cli blog -- plugin list"],
  [["cli", "cli", "--"], "Usage: orvelwp cli <site> -- <wp-cli-command>"],
  [["cli", "blog", "--", "plugin"], "Error: Orvel is not running. Start Orvel and try again."],
])("%j can't work, and the last line says why", async (args, message) => {
  const { status, stdout, stderr } = await run(args);
  expect([status, stdout, stderr.split("\n").at(-2)]).toEqual([1, "", message]);
});

test("help and version stand on standard output", async () => {
  const [help, ownHelp, version, versionLine] = await Promise.all(
    [["help"], ["new", "--help"], ["-v"], ["version"]].map((args) => run(args)),
  );
  expect(help).toMatchObject({
    status: 0,
    stderr: "",
    stdout: expect.stringMatching(/cli <site> +Run a WP-CLI/) as string,
  });
  expect(ownHelp!.stdout).toMatch(/--wp-password <value> .*left out.*Others on this computer can see it/);
  expect(version!.stdout).toMatch(/^\d+\.\d+\.\d+\n$/);
  expect(versionLine!.stdout).toBe(`Orvel version ${version!.stdout}`);
});

const saved = {
  b: { id: "b", name: "Blog", path: "~/blog", domain: "blog.local", services: { php: { version: "8.2.29" }, x: {} } },
  s: { id: "s", name: "A", path: "~/a", domain: "a.local", multiSite: "ms-subdir", protocol: "https" },
  slip: null,
};

test("while the application is closed, its saved sites are shown", async () => {
  expect(await run(["list"])).toMatchObject({
    status: 0,
    stdout: expect.stringContaining("No sites found.") as string,
  });
  writeRecord("sites", saved);
  // What a crash leaves behind.
  writeRecord("cli-connection-info", { socketPath: join(home, "gone"), token: "t" });
  expect((await run(["list"])).stdout).toBe(
    `Orvel is not running - showing sites saved on disk.

NAME  STATUS  DOMAIN
Blog  halted  blog.local
A     halted  a.local
`,
  );
  const { stdout } = await run(["info", "b", "--full", "--json"]);
  expect(JSON.parse(stdout)).toEqual({
    id: "b",
    name: "Blog",
    path: "~/blog",
    domain: "blog.local",
    url: "http://blog.local/",
    adminUrl: "http://blog.local/wp-admin/",
    status: "halted",
    multiSite: "no",
    protocol: "http",
    services: { php: { name: "php", version: "8.2.29" }, x: { name: "x", version: "unknown" } },
    paths: { app: "", webRoot: "", logs: "", runData: "", conf: "", confTemplates: "", sql: "" },
  });
  expect((await run(["info", "A", "--full"])).stdout).toContain("Multisite:   subdirectory\nProtocol:    https\n");
  expect(await run(["info", "nosuch", "--json"])).toEqual({
    status: 1,
    stdout: "",
    stderr: '{"error":"No site found matching \\"nosuch\\"."}\n',
  });
});

test("another edition's folder gives its sites and its name", async () => {
  const folder = join(home, "Orvel Beta");
  const { stdout } = await run(["list"], { ORVELWP_USER_DATA_PATH: folder });
  expect(stdout).toMatch(/^Orvel Beta is not running/);
});

test("a new site is asked for with the given choices alone, and a refusal names what there is", async () => {
  await listenAndReply({
    ok: false,
    error: "No.",
    details: { field: "php", provided: "1", available: ["8.2", "8.3"] },
  });
  const args = ["new", "My blog", "--php", "", "--wp-email", "ann@example.com", "--web-server=nginx-1.26.1"];
  expect(await run(args)).toEqual({
    status: 1,
    stdout: "Creating site: My blog...\n",
    stderr: "Error creating site: No. Available: 8.2, 8.3\n",
  });
  expect(await run(["new", "blog", "--json"])).toMatchObject({
    stdout: "",
    stderr: '{"error":"No.","details":{"field":"php","provided":"1","available":["8.2","8.3"]}}\n',
  });
  expect(received).toEqual([
    { token: "t", cmd: "new", args: ["My blog"], flags: { webServer: "nginx-1.26.1", wpEmail: "ann@example.com" } },
    { token: "t", cmd: "new", args: ["blog"] },
  ]);
});

test("a password does not get into npm's log", async () => {
  const env = { PATH: process.env.PATH, HOME: home, XDG_CONFIG_HOME: home, npm_config_update_notifier: "false" };
  const cwd = join(import.meta.dirname, "..", "..");
  const npm = spawn("npm", ["exec", "--offline", "--", "orvelwp", "new", "--help", "--wp-password=sesame"], {
    cwd,
    env,
  });
  expect((await finish(npm)).stdout).toContain("Usage: orvelwp");
  expect(readdirSync(home, { recursive: true }).filter((name) => String(name).endsWith(".log"))).toEqual([]);
});

test.runIf(process.platform === "linux")("a password does not stay on the command line for all to read", async () => {
  let commandLine = "";
  await listen((connection) => {
    commandLine = readFileSync(`/proc/${client.pid}/cmdline`, "utf8");
    connection.end('{"ok":false,"error":"No."}\n');
  });
  const client = start(["new", "blog", "--wp-password=sesame"]);
  await finish(client);
  expect(received).toMatchObject([{ flags: { wpPassword: "sesame" } }]);
  expect(commandLine.replaceAll("\0", "")).toBe("orvelwp");
});

test("all sites at once: each is named with what became of it", async () => {
  await listenAndReply({
    ok: true,
    data: [
      { name: "Blog", action: "started" },
      { name: "Shop", action: "skipped", status: "running" },
      { name: "News", action: "skipped", status: "exporting_db" },
    ],
  });
  expect(await run(["start", "--all"])).toEqual({
    status: 0,
    stderr: "",
    stdout: `Starting all sites...
Started site: Blog
Skipped site: Shop (already running)
Skipped site: News (Exporting DB)
`,
  });
});

test("a closed application is started for a command that needs it, in its own place", async () => {
  const application = join(home, "application");
  const socketPath = join(home, "socket");
  const record = JSON.stringify({ socketPath, token: "t" });
  writeFileSync(
    application,
    `#!/usr/bin/env node
const answer = (connection) => connection.once("data", (line) => {
  connection.end('{"ok":true,"data":{}}\\n');
  if (JSON.parse(line).cmd === "start") process.exit();
});
const { writeFileSync } = require("node:fs");
// Fails anywhere but in the home folder.
process.chdir("Orvel");
require("node:net").createServer(answer).listen(${JSON.stringify(socketPath)}, () =>
  writeFileSync(process.env.XDG_CONFIG_HOME + "/Orvel/cli-connection-info.json", ${JSON.stringify(record)}));
`,
    { mode: 0o700 },
  );
  const environment = {
    ORVELWP_APP_BINARY: application,
    // An installed launcher knows the right folder, the user's shell has another one.
    ORVELWP_USER_DATA_PATH: join(home, "Orvel"),
    XDG_CONFIG_HOME: join(home, "elsewhere"),
  };
  expect(await run(["start", "blog"], environment)).toEqual({
    status: 0,
    stderr: "",
    stdout: `Starting site: blog...
Orvel is not running. Starting Orvel...
Site "blog" has started.
`,
  });
});

const closed = "The connection to Orvel closed before the command finished.";

test.each([
  ["answers nonsense", (connection: Socket) => connection.write("{\n"), "Received a malformed response from Orvel."],
  ["quits", (connection: Socket) => connection.destroy(), closed],
  ["gives no reason", (connection: Socket) => connection.write('{"ok":false}\n'), "Unknown error from Orvel."],
])("an application that %s makes every command fail at once", async (_name, answer, message) => {
  await listen(answer);
  expect(await run(["stop", "blog"])).toMatchObject({ status: 1, stderr: `Error stopping site: ${message}\n` });
  // Its input is still open.
  const client = start(["cli", "blog", "--", "x"]);
  expect(await finish(client)).toEqual({ status: 1, stdout: "", stderr: `Error: ${message}\n` });
});

test.each([
  ["list", 10_000],
  ["start", 600_000],
])("%s waits %i ms for an application that hangs, and no longer", async (cmd, limitMs) => {
  await listen(() => undefined);
  vi.stubEnv("ORVELWP_USER_DATA_PATH", join(home, "Orvel"));
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  const gaveUp = vi.fn<(error: Error) => void>();
  const answer = sendCommand(cmd).catch(gaveUp);
  while (received.length === 0) await new Promise(setImmediate);
  vi.advanceTimersByTime(limitMs - 1);
  await new Promise(setImmediate);
  expect(gaveUp).not.toHaveBeenCalled();
  vi.advanceTimersByTime(1);
  await answer;
  expect(gaveUp).toHaveBeenCalledWith(new Error("Timed out waiting for a response from Orvel."));
});

test.runIf(process.getuid?.() === 0)("nothing is told to a socket of another user", async () => {
  chownSync(await listenAndReply({ ok: true, data: [] }), 65_534, 65_534);
  expect((await run(["list"])).stdout).toContain("Orvel is not running");
  expect(received).toEqual([]);
});

test("a program's input and output are the client's own, whatever bytes they hold", async () => {
  await listen((connection, { cmd, type }) => {
    if (cmd) {
      connection.write('{"type":"stdout","data":"ä"}\n{"type":"news"}\n{"type":"stderr","data":"e"}\n');
      connection.write(`{"type":"stdout","data":"","base64":"${Buffer.of(0, 255).toString("base64")}"}\n`);
    }
    if (type === "stdin-end") connection.write('{"type":"done","exitCode":7}\n');
  });
  const client = start(["cli", "blog", "--", "db", "import", "-"]);
  const chunks: Buffer[] = [];
  client.stdout.on("data", (chunk: Buffer) => chunks.push(chunk));
  client.stdin.write(Buffer.of(0xc3));
  setTimeout(() => client.stdin.end(Buffer.of(0xa4, 0xff, 0)), 100);
  const [status] = (await once(client, "close")) as [number];
  expect([status, Buffer.concat(chunks)]).toEqual([7, Buffer.from([...Buffer.from("ä"), 0, 255])]);
  expect(received).toEqual([
    {
      token: "t",
      cmd: "cli",
      args: ["blog", "db", "import", "-"],
      flags: { tty: false, cols: 80, rows: 24 },
    },
    { type: "stdin", data: "", base64: Buffer.of(0xc3, 0xa4, 0xff, 0).toString("base64") },
    { type: "stdin-end" },
  ]);
});

test("an interrupted client leaves at once, so that the application ends the program", async () => {
  const left = Promise.withResolvers<void>();
  await listen((connection) => {
    connection.on("close", left.resolve);
    client.kill("SIGINT");
  });
  const client = start(["cli", "blog", "--", "shell"]);
  expect(await finish(client)).toEqual({ status: 130, stdout: "", stderr: "" });
  await left.promise;
});

test("an output that fails is a failure, and one that nobody reads ends the client quietly", async () => {
  await listen((connection) => connection.write('{"type":"stdout","data":"dump"}\n'));
  const client = '"$0" "$1" cli blog -- db export -';
  const inShell = async (script: string) => {
    const env = { ...process.env, XDG_CONFIG_HOME: home };
    const shell = spawn("/bin/bash", ["-c", script, process.execPath, program], { env });
    return await finish(shell);
  };
  expect(await inShell(`${client} > /dev/full`)).toMatchObject({
    status: 1,
    stderr: expect.stringMatching(/^Error: ENOSPC/) as string,
  });
  expect(await inShell(`${client} | true; exit \${PIPESTATUS[0]}`)).toEqual({ status: 141, stdout: "", stderr: "" });
});

/** Runs the client for a person at a terminal. */
function runInTerminal(args: string[], environment: NodeJS.ProcessEnv = {}) {
  const env = { ...process.env, XDG_CONFIG_HOME: home, CI: "", ...environment };
  const terminal = spawnTerminal(
    "/bin/sh",
    ["-c", '"$@"; echo "status $?"; stty -a', "sh", process.execPath, program, ...args],
    {
      cols: 90,
      rows: 20,
      env,
    },
  );
  let output = "";
  terminal.onData((data) => (output += data));
  return {
    terminal,
    output: new Promise<string>((resolve) => terminal.onExit(() => resolve(output))),
  };
}

test("a terminal is the program's own, with keys such as Ctrl-C, and is as before afterwards", async () => {
  await listen((connection, { type, data }) => {
    if (type !== "stdin") connection.write('{"type":"stdout","data":"one\\nline down, ready"}\n');
    else connection.write(`{"type":"done","exitCode":${data === "\u0003" ? 5 : 1}}\n`);
  });
  const { terminal, output } = runInTerminal(["cli", "blog", "--", "shell"]);
  terminal.onData((data) => {
    if (data.includes("ready")) terminal.write("\u0003");
  });
  expect(await output).toMatch(/^one\nline down, readystatus 5\r\n[^]*\nopost [^]* icanon /);
  expect(received[0]).toMatchObject({ flags: { tty: true, cols: 90, rows: 20 } });
});

test("at a terminal, a command shows for how long it has been at work, and leaves nothing of that", async () => {
  await listen((connection) => setTimeout(() => connection.end('{"ok":true,"data":{}}\n'), 300));
  const { output } = runInTerminal(["stop", "blog"], { NO_COLOR: "1" });
  const eraseLine = "\u001B[2K\u001B[1G";
  const [first, second, ...rest] = (await output).split("status")[0]!.split(eraseLine).slice(1);
  expect([first, second]).toEqual(["| Stopping site: blog... (0:00)", "/ Stopping site: blog... (0:00)"]);
  expect(rest.at(-1)).toBe('Site "blog" has stopped.\r\n');
});
