import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { ExecError, type Outputs } from "../commands/execPromise.ts";

/** Reads a command's outputs from the files `stdout` and `stderr` in a folder. Throws if the code is not 0. */
export async function readOutcome(folder: string, code: number): Promise<Outputs> {
  const read = (name: string) => readFile(join(folder, name), "utf8").catch(() => "");
  return checkOutcome(code, { stdout: await read("stdout"), stderr: await read("stderr") });
}

export function checkOutcome(code: number, outputs: Outputs): Outputs {
  if (code === 0) return outputs;
  throw new ExecError(Object.assign(new Error(`The command ended with code ${code}.`), { code }), outputs);
}
