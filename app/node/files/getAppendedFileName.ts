import { existsSync } from "node:fs";
import { join } from "node:path";

/** Returns the first free name in a folder: `file` itself, or with a number, such as `dump1.sql`. */
export function getAppendedFileName({ baseDir, file }: { baseDir: string; file: string }, count = 0): string {
  const [, name, ending] = /^(.[^.]*)(.*)$/s.exec(file)!;
  for (let number = count; ; number++) {
    const candidate = number === 0 ? file : `${name}${number}${ending}`;
    if (!existsSync(join(baseDir, candidate))) return candidate;
  }
}
