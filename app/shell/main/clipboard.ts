import type { ShellLog } from "./ShellLog.ts";
import { runProgram } from "../../node/commands/runProgram.ts";
import type { Windows } from "./Windows.ts";

const programs: Partial<Record<NodeJS.Platform, string[][]>> = {
  darwin: [["pbcopy"]],
  win32: [["clip"]],
  linux: [["wl-copy"], ["xclip", "-selection", "clipboard"], ["xsel", "--clipboard", "--input"]],
};

/** By the window that has the focus, else by the programs that systems bring for it. */
export async function copyText(text: string, windows: Windows, shellLog: ShellLog): Promise<void> {
  await shellLog.perform("clipboard", [text], async () => {
    const isCopied = await windows
      .focused()
      ?.questions.ask("copyText", [text])
      .catch(() => false);
    if (isCopied) return;
    for (const [program = "", ...args] of programs[process.platform] ?? []) {
      // On Linux the text is only there as long as the program that holds it.
      const isDone = await runProgram(program, args, { input: text, mayStay: true }).then(
        () => true,
        () => false,
      );
      if (isDone) return;
    }
    throw new Error("Nothing here can copy a text.");
  });
}
