import { cmdEscape, shellEscape } from "../../shared/helpers/escapeArguments.ts";
import { manifest } from "../places.ts";
import { escapeDoubleQuoted } from "../commands/escapeDoubleQuoted.ts";
import { ExecError, type Outputs } from "../commands/execPromise.ts";
import { elevateOnLinux } from "./elevateOnLinux.ts";
import { elevateOnMacOs } from "./elevateOnMacOs.ts";
import { elevateOnWindows } from "./elevateOnWindows.ts";

/** Long enough for the user and a large folder. A forgotten prompt must not block the application forever. */
const timeLimitMs = 30 * 60_000;

/** Closes the prompts that nobody has answered when the application ends. */
const end = new AbortController();
process.once("exit", () => end.abort());

/** The user has refused the prompt, or the command has failed. */
export class SudoError extends Error implements Outputs {
  override readonly name = "SudoError";
  readonly exitCode: ExecError["code"];
  readonly stdout: string;
  readonly stderr: string;

  constructor(cause: ExecError) {
    const { name, message, stdout, stderr, code } = cause;
    super(`${name}: ${message}\n${stdout}\n${stderr}\nexitCode: ${code}`, { cause });
    this.exitCode = code;
    this.stdout = stdout;
    this.stderr = stderr;
  }
}

/** Runs a command with administrator rights. The system asks the user for permission. */
export async function sudo(
  command: string,
  args: string[],
  { env = {} }: { env?: Record<string, string | number> } = {},
): Promise<Outputs> {
  const isWindows = process.platform === "win32";
  const line = [command, ...args].map((word) => (isWindows ? cmdEscape(word) : shellEscape(word))).join(" ");
  const variables = Object.entries(env).map(([name, value]) => {
    if (!/^[a-z_]\w*$/i.test(name)) throw new Error(`"${name}" can't be the name of a variable.`);
    return isWindows ? `set ${cmdEscape(`${name}=${value}`)}&&` : `export ${name}="${escapeDoubleQuoted(`${value}`)}";`;
  });
  const elevate = isWindows ? elevateOnWindows : process.platform === "darwin" ? elevateOnMacOs : elevateOnLinux;
  try {
    const fullLine = variables.toReversed().join("") + line;
    const signal = AbortSignal.any([end.signal, AbortSignal.timeout(timeLimitMs)]);
    return await elevate(fullLine, manifest.productName, signal);
  } catch (error) {
    throw error instanceof ExecError ? new SudoError(error) : error;
  }
}
