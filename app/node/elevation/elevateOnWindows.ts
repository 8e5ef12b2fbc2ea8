import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { execOutputs, type Outputs } from "../commands/execPromise.ts";
import { readOutcome } from "./readOutcome.ts";

/** The system's prompt shows the name of the program that is started. It can't show our product name. */
export async function elevateOnWindows(line: string, _productName: string, signal: AbortSignal): Promise<Outputs> {
  const folder = await mkdtemp(join(tmpdir(), "orvel-sudo-"));
  try {
    const args = `/d /s /c "${line} >"${join(folder, "stdout")}" 2>"${join(folder, "stderr")}""`;
    const script = `$ErrorActionPreference = 'Stop'
      $p = Start-Process cmd.exe -ArgumentList '${args.replaceAll("'", "''")}' -Verb RunAs -WindowStyle Hidden -Wait -PassThru
      $p.ExitCode`;
    // Encode the script, so that nothing on the way misinterprets its quotes.
    const encoded = Buffer.from(script, "utf16le").toString("base64");
    const { stdout } = await execOutputs("powershell.exe", ["-NoProfile", "-EncodedCommand", encoded], { signal });
    return await readOutcome(folder, Number(stdout));
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}
