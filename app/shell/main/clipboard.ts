import type { ShellLog } from "./ShellLog.ts";
import { runProgram } from "../../node/commands/runProgram.ts";
import type { Windows } from "./Windows.ts";

const programs: Partial<Record<NodeJS.Platform, string[][]>> = {
  darwin: [["pbcopy"]],
  win32: [["clip"]],
  linux: [["wl-copy"], ["xclip", "-selection", "clipboard"], ["xsel", "--clipboard", "--input"]],
};

/** Copies through the focused window, or else with one of the system's clipboard programs. */
export async function copyText(text: string, windows: Windows, shellLog: ShellLog): Promise<void> {
  await shellLog.perform("clipboard", [text], async () => {
    const isCopied = await windows
      .focused()
      ?.questions.ask("copyText", [text])
      .catch(() => false);
    if (isCopied) return;
    for (const [program = "", ...args] of programs[process.platform] ?? []) {
      // On Linux the text is lost when this program ends, so it may keep running.
      const isDone = await runProgram(program, args, { input: text, mayStay: true }).then(
        () => true,
        () => false,
      );
      if (isDone) return;
    }
    throw new Error("Nothing here can copy a text.");
  });
}
