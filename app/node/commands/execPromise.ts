import { execFile, type ExecFileException, type ExecFileOptions } from "node:child_process";
import { getSafePath } from "../../shared/helpers/getSafePath.ts";

export interface Outputs {
  stdout: string;
  stderr: string;
}

export class ExecError extends Error implements Outputs {
  override readonly name = "ExecError";
  /** The exit code; the system's own code when the program did not start; null when a signal ended it. */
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

/** Gives all that the program wrote. Each argument reaches it as it stands, since no shell is between. */
export function execOutputs(command: string, args: string[], options: ExecFileOptions = {}): Promise<Outputs> {
  return new Promise((resolve, reject) => {
    execFile(command, args, { ...options, encoding: "utf8", windowsHide: true }, (error, stdout, stderr) => {
      if (error) reject(new ExecError(error, { stdout, stderr }));
      else resolve({ stdout, stderr });
    });
  });
}

/** Gives what the program wrote on its standard output, without white space around it. Fails with `ExecError`. */
export async function execPromise(command: string, args: string[], options?: ExecFileOptions): Promise<string> {
  return (await execOutputs(command, args, options)).stdout.trim();
}

/** As `execPromise`, for the programs of service packages. Fails with the system's own error, which has no outputs. */
export async function execFilePromise(file: string, args: string[], options?: ExecFileOptions): Promise<string> {
  return (await execFileOutputs(file, args, options)).stdout.trim();
}

/** The same with all that the program wrote. */
export async function execFileOutputs(file: string, args: string[], options?: ExecFileOptions): Promise<Outputs> {
  try {
    return await execOutputs(getSafePath(file), args, options);
  } catch (error) {
    throw error instanceof ExecError ? error.cause : error;
  }
}
