import { once } from "node:events";
import { text } from "node:stream/consumers";
import { getSafePath } from "../../../shared/helpers/getSafePath.ts";
import type { Outputs } from "../../../node/commands/execPromise.ts";
import { LaunchedProgram } from "./LaunchedProgram.ts";

/**
 * Runs a program and returns both outputs, like `execOutputs`, but without blocking this process for the start. For
 * programs that sites need often. Of a program that fails, the error has the same members as Node's own.
 */
export async function execLaunched(file: string, args: string[], env: NodeJS.ProcessEnv): Promise<Outputs> {
  // An update of WordPress that ends half-way would leave the site broken.
  const program = new LaunchedProgram(getSafePath(file), args, { env, mayFinish: true });
  const [stdout, stderr, [code, signal]] = await Promise.all([
    text(program.stdout),
    text(program.stderr),
    once(program, "close") as Promise<[number | null, NodeJS.Signals | null]>,
  ]);
  if (code === 0) return { stdout, stderr };
  const cmd = [file, ...args].join(" ");
  throw Object.assign(new Error(`Command failed: ${cmd}\n${stderr}`), { cmd, code, signal });
}
