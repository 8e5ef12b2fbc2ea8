import { fork, type ChildProcess } from "node:child_process";
import { once } from "node:events";
import { fileURLToPath } from "node:url";
import { onTestFinished } from "vitest";
import type { DesktopShell } from "../shell.ts";
import { createTemporaryFolder } from "./temporaryFolder.ts";

/** What a test keeps in the application between its calls. */
// eslint-disable-next-line typescript/no-explicit-any -- each test knows what it put there
type Kept = Record<string, any>;

export interface TestApplication {
  process: ChildProcess;
  /** Everything that it wrote to stdout and stderr. */
  readonly output: string;
  /** Runs the function in the application. The function can't use the test's variables, only `argument`. */
  run<T, Argument = undefined>(
    act: (shell: DesktopShell, kept: Kept, argument: Argument) => T | Promise<T>,
    argument?: Argument,
  ): Promise<T>;
  /** Returns the next window address that the application prints. */
  nextAddress(): Promise<string>;
  /** Ends the process like a crash. */
  kill(): Promise<void>;
}

interface Options {
  userDataPath?: string;
  pagesPath?: string;
  production?: boolean;
  env?: Record<string, string>;
}

/** Starts a process with its own desktop shell. It ends with the test. */
export async function startApplication(options: Options = {}): Promise<TestApplication> {
  const { userDataPath = createTemporaryFolder(), pagesPath = userDataPath, production = false, env } = options;
  const child = fork(
    fileURLToPath(new URL("application.ts", import.meta.url)),
    [userDataPath, pagesPath, production ? "production" : "test"],
    { stdio: ["ignore", "pipe", "pipe", "ipc"], env: { ...process.env, ...env }, execArgv: [] },
  );
  let output = "";
  let readCount = 0;
  for (const stream of [child.stdout, child.stderr]) {
    stream?.setEncoding("utf8").on("data", (text: string) => {
      output += text;
      child.emit("output");
    });
  }
  const calls = new Map<number, PromiseWithResolvers<unknown>>();
  child.on("message", ({ id, value, error }: { id: number; value?: unknown; error?: string }) => {
    const call = calls.get(id);
    if (error === undefined) call?.resolve(value);
    else call?.reject(new Error(error));
  });
  await once(child, "message");

  const kill = async () => {
    if (child.exitCode !== null || child.signalCode !== null) return;
    child.kill("SIGKILL");
    await once(child, "exit");
  };
  onTestFinished(kill);

  return {
    process: child,
    get output() {
      return output;
    },
    run: async <T>(act: (...args: never[]) => T | Promise<T>, argument?: unknown) => {
      const id = calls.size + 1;
      const call = Promise.withResolvers<unknown>();
      calls.set(id, call);
      child.send({ id, code: act.toString(), argument });
      return (await call.promise) as T;
    },
    nextAddress: async () => {
      for (;;) {
        const address = [...output.matchAll(/http:\/\/127\.0\.0\.1:\d+\/\S+ticket=[\w-]+/g)][readCount];
        if (address) {
          readCount++;
          return address[0];
        }
        await once(child, "output");
      }
    },
    kill,
  };
}
