import { once } from "node:events";
import { createInterface } from "node:readline";
import { ExecError } from "../../../../node/commands/execPromise.ts";
import { LaunchedProgram } from "../../../platform/processes/LaunchedProgram.ts";

interface ToolOptions {
  env: NodeJS.ProcessEnv;
  cwd?: string | undefined;
  /** Gets each line of the output in place of the caller: a backup of hours writes more than fits into memory. */
  readLine?: (line: string) => void;
}

/** What a program says of its failure comes last. Before that, it may have complained about each file. */
const keptErrorLength = 20_000;
const toldLines = 8;

/** Runs a program that may take hours and ends with the application. Gives its output, and rejects with `ExecError`. */
export async function runTool(file: string, args: string[], { readLine, ...options }: ToolOptions): Promise<string> {
  const program = new LaunchedProgram(file, args, options);
  let failure: Error | undefined;
  program.on("error", (error) => (failure = error));
  let stderr = "";
  program.stderr.setEncoding("utf8").on("data", (text: string) => (stderr = (stderr + text).slice(-keptErrorLength)));
  const lines: string[] = [];
  const reading = once(
    createInterface({ input: program.stdout }).on("line", readLine ?? ((line) => lines.push(line))),
    "close",
  );
  const [[code, signal]] = (await Promise.all([once(program, "close"), reading])) as [
    [code: number | null, signal: NodeJS.Signals | null],
    unknown,
  ];
  const stdout = lines.join("\n").trim();
  if (code === 0 && !failure) return stdout;
  const lastLines = stderr.trim().split("\n").slice(-toldLines).join("\n");
  failure ??= new Error(lastLines || `${file} ended with ${signal ?? `code ${code}`}.`);
  throw new ExecError(Object.assign(failure, { code: code ?? undefined }), { stdout, stderr });
}
