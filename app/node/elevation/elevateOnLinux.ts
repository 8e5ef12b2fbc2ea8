import { mkdtemp, readFile, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import { ExecError, execOutputs, type Outputs } from "../commands/execPromise.ts";
import { readOutcome } from "./readOutcome.ts";

/** `$0` is the application's name, `$1` a folder for the outcome and `$2` the command line. */
const terminalScript = `
  trap 'exit 129' HUP INT TERM
  trap 'echo $? >"$1/code"' EXIT
  sudo -p "$0 needs administrator rights. Your password: " /bin/sh -c "$2" "$0" >"$1/stdout" 2>"$1/stderr"`;

/** Uses the desktop's password prompt, or `sudo` in a terminal if there is none. As root, it needs neither. */
export async function elevateOnLinux(line: string, productName: string, signal: AbortSignal): Promise<Outputs> {
  // The prompt shows this name, so that the user knows who is asking.
  const shellArguments = ["-c", line, productName];
  if (process.getuid!() === 0) return await execOutputs("/bin/sh", shellArguments, { signal });
  const hasWindows = process.env.DISPLAY || process.env.WAYLAND_DISPLAY;
  try {
    // Its own prompt would open in the terminal that started the application. Whoever has windows doesn't look there.
    const options = hasWindows ? ["--disable-internal-agent"] : [];
    return await execOutputs("pkexec", [...options, "/bin/sh", ...shellArguments], { signal });
  } catch (error) {
    if (!(error instanceof ExecError && (error.code === "ENOENT" || hasNoPrompt(error)))) throw error;
  }
  return await elevateInTerminal(line, productName, signal);
}

/** Small desktops may have `pkexec`, but nothing that asks for a password on its behalf. */
const hasNoPrompt = ({ code, stderr }: ExecError) =>
  code === 127 && /No authentication agent found|Error getting authority/.test(stderr);

async function elevateInTerminal(line: string, productName: string, signal: AbortSignal): Promise<Outputs> {
  const folder = await mkdtemp(join(tmpdir(), "orvel-sudo-"));
  const done = new AbortController();
  try {
    const args = ["-e", "/bin/sh", "-c", terminalScript, productName, folder, line];
    const [code] = await Promise.all([
      waitForCode(folder, AbortSignal.any([signal, done.signal])),
      // Some terminals exit at once, while another process keeps their window open. So wait for the exit code too.
      execOutputs("x-terminal-emulator", args, { signal }),
    ]);
    return await readOutcome(folder, code);
  } finally {
    done.abort();
    await rm(folder, { recursive: true, force: true });
  }
}

async function waitForCode(folder: string, signal: AbortSignal): Promise<number> {
  for (;;) {
    const text = await readFile(join(folder, "code"), "utf8").catch(() => "");
    if (text) return Number(text);
    await delay(200, undefined, { signal });
  }
}
