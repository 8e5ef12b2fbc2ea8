import { osPath } from "../osPath.ts";
import { escapeDoubleQuoted } from "./escapeDoubleQuoted.ts";

/** Returns shell lines that put a service's folders before the ones that are already in variables such as `PATH`. */
export function serviceEnvToExports(service?: { env?: Record<string, string | undefined> }): string {
  return Object.entries(service?.env ?? {})
    .flatMap(([name, value]) => (value ? `export ${name}="${escapeDoubleQuoted(osPath.toPOSIX(value))}:$${name}"` : []))
    .join("\n");
}
