import { existsSync } from "node:fs";
import { join } from "node:path";

/** The first name that is free in a folder: the file's own, else with 1, 2 and so on behind what stands before its ending. */
export function getAppendedFileName({ baseDir, file }: { baseDir: string; file: string }, count = 0): string {
  const [, name, ending] = /^(.[^.]*)(.*)$/s.exec(file)!;
  for (let number = count; ; number++) {
    const candidate = number === 0 ? file : `${name}${number}${ending}`;
    if (!existsSync(join(baseDir, candidate))) return candidate;
  }
}
