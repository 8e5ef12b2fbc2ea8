import { afterEach, expect, test, vi } from "vitest";
import { execFilePromise, execPromise } from "./execPromise.ts";
import { osascriptShellEntry } from "./macOsApplications.ts";
import { serviceEnvToExports } from "./serviceEnvToExports.ts";

afterEach(() => {
  vi.unstubAllGlobals();
});

const runScript = (script: string, ...args: string[]) => execPromise(process.execPath, ["-e", script, "--", ...args]);

test("a program gets its arguments as they stand, and its output comes without white space around it", async () => {
  const args = ["", "it's", "#1", "a?[b]", "$HOME `id` \\", '"', "*", "ä\nb"];
  const output = await runScript("console.log('  ' + JSON.stringify(process.argv.slice(1)) + '  ')", ...args);
  expect(JSON.parse(output)).toEqual(args);
  expect(output).toMatch(/^\[.*\]$/);
});

test.each([
  ["process.stdout.write('out '); console.error('word'); process.exit(2)", 2, "out ", "word\n"],
  ["process.kill(process.pid, 'SIGKILL')", null, "", ""],
])("a program that fails tells how: %s", async (script, code, stdout, stderr) => {
  await expect(runScript(script)).rejects.toMatchObject({ name: "ExecError", code, stdout, stderr });
});

test("a program that isn't there, or writes more than allowed, fails with the system's code", async () => {
  await expect(execPromise("/no/such/program", [])).rejects.toMatchObject({ name: "ExecError", code: "ENOENT" });
  const script = "process.stdout.write('x'.repeat(1000))";
  await expect(execPromise(process.execPath, ["-e", script], { maxBuffer: 100 })).rejects.toMatchObject({
    code: "ERR_CHILD_PROCESS_STDIO_MAXBUFFER",
  });
});

test("the error of a service's program carries no outputs, which may hold secrets", async () => {
  const error: unknown = await execFilePromise(process.execPath, ["-e", "console.log('x'); process.exit(3)"]).catch(
    (thrown: unknown) => thrown,
  );
  expect(error).toMatchObject({ code: 3 });
  expect(error).not.toHaveProperty("stdout");
});

test.each([
  ["win32", { PATH: String.raw`C:\svc\mysql\bin`, MYSQL_HOME: "" }, 'export PATH="/c/svc/mysql/bin:$PATH"'],
  ["linux", { PATH: "/a b/$x", LIB: "/c" }, 'export PATH="/a b/\\$x:$PATH"\nexport LIB="/c:$LIB"'],
  ["linux", undefined, ""],
])("a service's variables for the shell on %s: %j", (platform, env, expected) => {
  vi.stubGlobal("process", { ...process, platform });
  expect(serviceEnvToExports({ env })).toBe(expected);
});

test("a script opens in a terminal application of macOS, blanks and all", () => {
  const { command, args } = osascriptShellEntry("Terminal", "/Users/jo/My Sites/x.sh");
  expect([command, args.length]).toEqual(["osascript", 12]);
  expect(args).toContain(String.raw`do script "/Users/jo/My\\ Sites/x.sh"`);
});

test("the terminal of macOS takes no part of a script's path for a command", async () => {
  const path = `/Users/josé/it's "$(id)" \`id\` & ;!~*\\/x.sh`;
  const line = osascriptShellEntry("Terminal", path).args.find((arg) => arg.startsWith("do script"));
  // AppleScript texts have the same escapes as JSON.
  const command = JSON.parse(line!.replace("do script ", "")) as string;
  expect(await execPromise("/bin/sh", ["-c", `printf %s ${command}`])).toBe(path);
});
