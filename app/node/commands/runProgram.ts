import { spawn, type StdioOptions } from "node:child_process";

/** Programs that open something may run as long as it is open. After this time, they count as successful. */
const SUCCEEDED_AFTER_MS = 5000;

interface RunOptions {
  /** Written to the program's standard input. */
  input?: string;
  env?: Record<string, string>;
  /** The program may keep running, even after the application has quit. */
  mayStay?: boolean;
}

/** Returns the program's output. Fails if the program is missing or its exit code is not 0. */
export async function runProgram(program: string, args: string[], options: RunOptions = {}): Promise<string> {
  const { input, env, mayStay = false } = options;
  const stdio: StdioOptions = [input === undefined ? "ignore" : "pipe", mayStay ? "ignore" : "pipe", "ignore"];
  const child = spawn(program, args, {
    stdio,
    env: { ...process.env, ...env },
    detached: mayStay,
    // A program that keeps running has a window that the user wants to see.
    windowsHide: !mayStay,
  });
  const { promise, resolve, reject } = Promise.withResolvers<string>();
  let output = "";
  child.stdout?.setEncoding("utf8").on("data", (text: string) => (output += text));
  child.on("error", reject);
  child.on("close", (code) => {
    if (code === 0) resolve(output);
    else reject(new Error(`${program} ended with code ${code}.`));
  });
  // Ignore write errors: if a program exits without reading its input, only its exit code counts.
  child.stdin?.on("error", () => undefined);
  child.stdin?.end(input);
  if (!mayStay) return await promise;
  child.unref();
  const timer = setTimeout(resolve, SUCCEEDED_AFTER_MS, "");
  return await promise.finally(() => clearTimeout(timer));
}
