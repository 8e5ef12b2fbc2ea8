import { spawn } from "@lydell/node-pty";

/** Runs a script in a terminal, types a line into the shell that it opens, and returns all that was shown. */
export async function useShell(script: string, environment: NodeJS.ProcessEnv, line: string): Promise<string> {
  const terminal = spawn(script, [], { cols: 1000, env: environment });
  const ended = new Promise((resolve) => terminal.onExit(resolve));
  let output = "";
  let isReady = false;
  terminal.onData((text) => {
    output += text;
    if (isReady || !output.includes("Launching shell")) return;
    isReady = true;
    terminal.write(`${line}\rexit\r`);
  });
  await ended;
  return output.replaceAll("\r", "");
}
