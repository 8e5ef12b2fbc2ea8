import { once } from "node:events";
import { createInterface } from "node:readline";
import { ExecError } from "../../../../node/commands/execPromise.ts";
import { LaunchedProgram } from "../../../platform/processes/LaunchedProgram.ts";
import { endTree } from "../../../platform/processes/processTree.ts";
import { describeToolFailure } from "./describeToolFailure.ts";

interface ToolOptions {
  env: NodeJS.ProcessEnv;
  cwd?: string | undefined;
  /** Gets each line of the output in place of the caller: a backup of hours writes more than fits into memory. */
  readLine?: (line: string) => void;
  /** Ends the program. */
  signal?: AbortSignal | undefined;
  /** So does an error like this one, after which the program could only go on failing. */
  lastError?: RegExp;
}

const keptErrorLength = 20_000;

/** Runs a program that may take hours and ends with the application. Gives its output, and rejects with `ExecError`. */
export async function runTool(
  file: string,
  args: string[],
  { readLine, signal, lastError, ...options }: ToolOptions,
): Promise<string> {
  signal?.throwIfAborted();
  const program = new LaunchedProgram(file, args, options);
  const end = () =>
    void program.hasStarted.then(async () => {
      if (program.pid) await endTree(program.pid);
    });
  signal?.addEventListener("abort", end);
  let failure: Error | undefined;
  program.on("error", (error) => {
    // Whoever waits for the end gets this error too.
    error.message = describeToolFailure(error.message);
    failure = error;
  });
  let stderr = "";
  let isHopeless = false;
  program.stderr.setEncoding("utf8").on("data", (text: string) => {
    // The rest would only tell of the end.
    if (isHopeless) return;
    stderr = (stderr + text).slice(-keptErrorLength);
    isHopeless = lastError?.test(stderr) ?? false;
    // Not its helpers: through `rclone`, restic first removes its lock from the storage.
    if (isHopeless) program.kill("SIGTERM");
  });
  const lines: string[] = [];
  const reading = once(
    createInterface({ input: program.stdout }).on("line", readLine ?? ((line) => lines.push(line))),
    "close",
  );
  const [[code, endSignal]] = (await Promise.all([once(program, "close"), reading])) as [
    [code: number | null, signal: NodeJS.Signals | null],
    unknown,
  ];
  signal?.removeEventListener("abort", end);
  const stdout = lines.join("\n").trim();
  if (code === 0 && !failure && !isHopeless) return stdout;
  failure ??= new Error(describeToolFailure(stderr) || `${file} ended with ${endSignal ?? `code ${code}`}.`);
  // restic that is ended while it tries a password says that this is wrong.
  const wasEnded = isHopeless || signal?.aborted;
  throw new ExecError(Object.assign(failure, { code: wasEnded ? undefined : (code ?? undefined) }), { stdout, stderr });
}
