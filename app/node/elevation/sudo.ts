import { AsyncLocalStorage } from "node:async_hooks";
import { cmdEscape, shellEscape } from "../../shared/helpers/escapeArguments.ts";
import { KeyedLock } from "../KeyedLock.ts";
import { manifest } from "../places.ts";
import { unlessAborted } from "../unlessAborted.ts";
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

interface Purpose {
  /** Called when a prompt opens. The prompt itself does not say what it is for. */
  announce: () => void;
  /** Closes the prompt. */
  signal: AbortSignal;
}

const purposes = new AsyncLocalStorage<Purpose>();
const turns = new KeyedLock();

/** Runs `work`, all of whose prompts have this purpose. */
export function askFor<Result>(purpose: Purpose, work: () => Promise<Result>): Promise<Result> {
  return purposes.run(purpose, work);
}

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

/** Runs a command with administrator rights. The system asks the user for permission, one prompt after the other. */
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
  const fullLine = variables.toReversed().join("") + line;
  const purpose = purposes.getStore();
  const turn = turns.run("prompt", async () => {
    purpose?.signal.throwIfAborted();
    purpose?.announce();
    const signals = [end.signal, AbortSignal.timeout(timeLimitMs), ...(purpose ? [purpose.signal] : [])];
    return await elevate(fullLine, manifest.productName, AbortSignal.any(signals));
  });
  try {
    // The prompt before this one may stay open for long.
    return await (purpose ? unlessAborted(turn, purpose.signal) : turn);
  } catch (error) {
    throw error instanceof ExecError ? new SudoError(error) : error;
  }
}
