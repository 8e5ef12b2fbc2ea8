import { chmodSync, existsSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { elevateOnMacOs } from "./elevateOnMacOs.ts";
import { resetWindowsPermissions } from "./resetWindowsPermissions.ts";
import { askFor, sudo } from "./sudo.ts";

let folder: string;

/** Installs a program that comes first in the `PATH`. It logs its arguments, one per line. */
function install(name: string, script: string): void {
  const path = join(folder, name);
  writeFileSync(path, `#!/bin/sh\nprintf '%s\\n' "$@" >>"${folder}/${name}.log"\n${script}\n`);
  chmodSync(path, 0o755);
}
const notes = (name: string) => readFileSync(join(folder, `${name}.log`), "utf8").split("\n");

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "orvel-elevation-"));
  // Hide the machine's own programs, because they may ask for a password.
  vi.stubEnv("PATH", folder);
  vi.stubEnv("TMPDIR", folder);
});
afterEach(() => {
  vi.unstubAllGlobals();
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
  rmSync(folder, { recursive: true });
});

const loud = ["-c", 'echo "$1 $A"; echo careful >&2; exit "$2"', "sh"];

describe.runIf(process.platform === "linux").each([
  ["as root", 0],
  ["with the desktop's prompt", 1000],
  ["in a terminal", 1000],
])("%s", (way, userId) => {
  beforeEach(() => {
    vi.spyOn(process, "getuid").mockReturnValue(userId);
    if (way === "with the desktop's prompt") install("pkexec", 'exec "$@"');
    install("sudo", 'shift 2; exec "$@"');
    // Like some real terminals, it exits before its window is closed.
    install("x-terminal-emulator", 'shift; "$@" &');
  });

  test("a command gets its words and variables, and gives both outputs", async () => {
    const value = 'a "$HOME" `id` \\';
    const outputs = await sudo("/bin/sh", [...loud, "it's $x", "0"], { env: { A: value } });
    expect(outputs).toEqual({ stdout: `it's $x ${value}\n`, stderr: "careful\n" });
  });

  test("a failing command tells its code and outputs, and leaves no file", async () => {
    const error: unknown = await sudo("/bin/sh", [...loud, "text", "101"]).catch((thrown: unknown) => thrown);
    expect(error).toMatchObject({ exitCode: 101, stdout: "text \n", stderr: "careful\n" });
    expect((error as Error).message).toMatch(/^ExecError: .*\ntext \n\ncareful\n\nexitCode: 101$/s);
    expect(readdirSync(folder).filter((name) => name.startsWith("orvel-"))).toEqual([]);
  });

  test("only the way that fits is asked", async () => {
    await sudo("true", [], { env: { A: 1, B: 2 } });
    const asked = ["pkexec", "sudo"].filter((name) => existsSync(join(folder, `${name}.log`)));
    expect(asked).toEqual({ "as root": [], "with the desktop's prompt": ["pkexec"], "in a terminal": ["sudo"] }[way]);
    for (const name of asked) expect(notes(name)).toContain('export B="2";export A="1";true');
  });
});

test.runIf(process.platform === "linux")("a refused prompt and a terminal that can't open are failures", async () => {
  vi.spyOn(process, "getuid").mockReturnValue(1000);
  install("x-terminal-emulator", "echo no display >&2; exit 1");
  install("pkexec", "echo No authentication agent found. >&2; exit 127");
  await expect(sudo("true", [])).rejects.toMatchObject({ exitCode: 1, stderr: "no display\n" });
  install("pkexec", "echo Request dismissed >&2; exit 126");
  await expect(sudo("true", [])).rejects.toMatchObject({ exitCode: 126, stderr: "Request dismissed\n" });
});

test.runIf(process.platform === "linux")(
  "prompts open one after the other, as long as somebody needs them",
  async () => {
    vi.spyOn(process, "getuid").mockReturnValue(1000);
    const needed = new AbortController();
    const log = join(folder, "log");
    const announce = () => writeFileSync(log, "announced\n", { flag: "a" });
    const ask = (name: string) => askFor({ announce, signal: needed.signal }, () => sudo("echo", [name]));
    install("pkexec", `echo open >>'${log}'; /bin/sleep 0.1; echo closed >>'${log}'`);
    await Promise.all([ask("a"), ask("b")]);
    const turn = ["announced", "open", "closed"];
    expect(readFileSync(log, "utf8").trim().split("\n")).toEqual([...turn, ...turn]);

    install("pkexec", `echo waiting >>'${log}'; exec /bin/sleep 60`);
    const waiting = Promise.allSettled([ask("c"), ask("d")]);
    await expect.poll(() => readFileSync(log, "utf8")).toContain("waiting");
    needed.abort();
    expect((await waiting).map(({ status }) => status)).toEqual(["rejected", "rejected"]);
    expect(readFileSync(log, "utf8").match(/announced/g)).toHaveLength(3);
  },
);

test.runIf(process.platform === "linux")("what nobody needs any more does not wait for somebody's answer", async () => {
  vi.spyOn(process, "getuid").mockReturnValue(1000);
  const needed = new AbortController();
  const answer = join(folder, "answer");
  install("pkexec", `until [ -e '${answer}' ]; do /bin/sleep 0.05; done`);
  const open = sudo("echo", ["a certificate"]);
  const waiting = askFor({ announce: () => {}, signal: needed.signal }, () => sudo("echo", ["domains"]));
  needed.abort();
  await expect(waiting).rejects.toThrow("aborted");
  writeFileSync(answer, "");
  await open;
});

test("no name of a variable reaches the shell unchecked", async () => {
  await expect(sudo("true", [], { env: { "A=1;reboot;B": 1 } })).rejects.toThrow("name of a variable");
});

test.skipIf(process.platform === "win32")("on macOS code and errors come back behind the output", async () => {
  // Replaces the system's interpreter: takes the command out of the script and runs it.
  writeFileSync(
    join(folder, "run.mjs"),
    String.raw`import { spawnSync } from "node:child_process";
      const [, text] = /^do shell script "((?:[^"\\]|\\.)*)" with prompt "Orvel /s.exec(process.argv[2]);
      spawnSync("/bin/sh", ["-c", text.replace(/\\(.)/gs, "$1")], { stdio: "inherit" });
      console.log();`,
  );
  install("osascript", `exec "${process.execPath}" "${folder}/run.mjs" "$2"`);
  const signal = AbortSignal.timeout(10_000);
  const line = `echo "it's out"; echo careful >&2`;
  expect(await elevateOnMacOs(line, "Orvel", signal)).toEqual({ stdout: "it's out\n", stderr: "careful" });
  await expect(elevateOnMacOs(`${line}; (exit 101)`, "Orvel", signal)).rejects.toMatchObject({
    code: 101,
    stdout: "it's out\n",
    stderr: "careful",
  });
});

test.skipIf(process.platform === "win32")(
  "only folders on another drive than the system's get new rights",
  async () => {
    vi.stubGlobal("process", { ...process, platform: "win32", env: { SystemDrive: "C:" } });
    install("powershell.exe", "echo 0");
    await resetWindowsPermissions(String.raw`c:\Users\jo\site`);
    expect(existsSync(join(folder, "powershell.exe.log"))).toBe(false);
    await resetWindowsPermissions(String.raw`D:\my site`);
    const script = Buffer.from(notes("powershell.exe")[2]!, "base64").toString("utf16le");
    expect(script).toContain(String.raw`"icacls" "D:\my site" "/reset" "/T"`);
  },
);
