import { osPath } from "../osPath.ts";
import { escapeDoubleQuoted } from "./escapeDoubleQuoted.ts";

/** Shell lines that put a service's folders in front of those that the shell knows already. */
export function serviceEnvToExports(service?: { env?: Record<string, string | undefined> }): string {
  return Object.entries(service?.env ?? {})
    .flatMap(([name, value]) => (value ? `export ${name}="${escapeDoubleQuoted(osPath.toPOSIX(value))}:$${name}"` : []))
    .join("\n");
}
