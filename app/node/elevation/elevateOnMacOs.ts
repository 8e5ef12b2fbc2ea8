import { randomUUID } from "node:crypto";
import { execOutputs, type Outputs } from "../commands/execPromise.ts";
import { checkOutcome } from "./readOutcome.ts";

const appleText = (text: string) => `"${text.replace(/[\\"]/g, "\\$&")}"`;

export async function elevateOnMacOs(line: string, productName: string, signal: AbortSignal): Promise<Outputs> {
  // The system returns only one text, so put the exit code and the errors behind the output, after a marker.
  const mark = randomUUID();
  const script = `exec 3>&1; errors=$({ ${line}\n} 2>&1 >&3); printf '%s' "${mark}$?${mark}$errors"`;
  const command = `do shell script ${appleText(script)} with prompt ${appleText(`${productName} needs administrator rights.`)} with administrator privileges without altering line endings`;
  const answer = await execOutputs("osascript", ["-e", command], { signal });
  const [stdout = "", code, stderr = ""] = answer.stdout.replace(/\n$/, "").split(mark);
  return checkOutcome(Number(code), { stdout, stderr });
}
