import { execFile, type ExecFileException, type ExecFileOptions } from "node:child_process";
import { getSafePath } from "../../shared/helpers/getSafePath.ts";

export interface Outputs {
  stdout: string;
  stderr: string;
}

export class ExecError extends Error implements Outputs {
  override readonly name = "ExecError";
  /** The exit code. If the program did not start, the system's error code; if a signal ended it, null. */
  readonly code: number | string | null;
  readonly stdout: string;
  readonly stderr: string;

  constructor(cause: ExecFileException, { stdout, stderr }: Outputs) {
    super(cause.message, { cause });
    this.code = cause.code ?? null;
    this.stdout = stdout;
    this.stderr = stderr;
  }
}

/** Runs a program and returns both outputs. There is no shell in between, so arguments need no escaping. */
export function execOutputs(command: string, args: string[], options: ExecFileOptions = {}): Promise<Outputs> {
  return new Promise((resolve, reject) => {
    execFile(command, args, { ...options, encoding: "utf8", windowsHide: true }, (error, stdout, stderr) => {
      if (error) reject(new ExecError(error, { stdout, stderr }));
      else resolve({ stdout, stderr });
    });
  });
}

/** Runs a program and returns its standard output without surrounding white space. Rejects with `ExecError`. */
export async function execPromise(command: string, args: string[], options?: ExecFileOptions): Promise<string> {
  return (await execOutputs(command, args, options)).stdout.trim();
}

/** Like `execPromise`, for programs of service packages. Rejects with Node's own error, which has no outputs. */
export async function execFilePromise(file: string, args: string[], options?: ExecFileOptions): Promise<string> {
  try {
    return (await execOutputs(getSafePath(file), args, options)).stdout.trim();
  } catch (error) {
    throw error instanceof ExecError ? error.cause : error;
  }
}
