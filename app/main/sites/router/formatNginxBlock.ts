import { EOL } from "node:os";

/** Indents each line by the depth of the braces around it, in place of the tabs that it has. */
export function formatNginxBlock(block: string): string {
  let depth = 0;
  return block
    .replaceAll("\t", "")
    .split("\n")
    .map((line) => {
      if (line.endsWith("}")) depth--;
      const indented = "\t".repeat(Math.max(depth, 0)) + line;
      if (line.endsWith("{")) depth++;
      return indented;
    })
    .join(EOL);
}
