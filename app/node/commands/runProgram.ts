import { spawn, type StdioOptions } from "node:child_process";

/** Some programs that open something end at once, others stay as long as it is open. */
const SUCCEEDED_AFTER_MS = 5000;

interface RunOptions {
  /** Written to the program's standard input. */
  input?: string;
  env?: Record<string, string>;
  /** The program stays, also when the application ends. */
  mayStay?: boolean;
}

/** Gives the program's output, and fails when the program is missing or ends with another code than 0. */
export async function runProgram(program: string, args: string[], options: RunOptions = {}): Promise<string> {
  const { input, env, mayStay = false } = options;
  const stdio: StdioOptions = [input === undefined ? "ignore" : "pipe", mayStay ? "ignore" : "pipe", "ignore"];
  const child = spawn(program, args, {
    stdio,
    env: { ...process.env, ...env },
    detached: mayStay,
    // What stays is there to be seen.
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
  // A program that ends without reading is judged by its code.
  child.stdin?.on("error", () => undefined);
  child.stdin?.end(input);
  if (!mayStay) return await promise;
  child.unref();
  const timer = setTimeout(resolve, SUCCEEDED_AFTER_MS, "");
  return await promise.finally(() => clearTimeout(timer));
}
