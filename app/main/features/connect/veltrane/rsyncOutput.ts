/** What a transfer would do with a file or folder. */
export interface ConnectFileModification {
  /** Of the side that sends. */
  size: number;
  /** "d" for a folder. */
  type?: "-" | "d";
  /** In seconds since 1970. */
  mtime: number;
  /** Begins with "./". That of a folder ends with a slash. */
  path: string;
  instruction?: "upload" | "download" | "create" | "delete" | "modify";
}

/** Makes rsync write a line for each change, which `parseItemizedRsyncOutput` understands. */
export const itemizedFormat = '{"type": "%i","path": "%n","size": %l,"mtime": "%M"}';

/** Read by its frame, since rsync leaves quotation marks in names as they are. */
const itemizedLine = /^\{"type": "([^"]*)","path": "(.*)","size": (\d+),"mtime": "([^"]*)"\}$/;

const instructions: Record<string, ConnectFileModification["instruction"] | "none"> = {
  ".": "none",
  ">": "download",
  "<": "upload",
  c: "create",
  "*": "delete",
};

const types: Record<string, ConnectFileModification["type"]> = { f: "-", d: "d", L: "-", D: "-", S: "-" };

/** Other lines count for nothing. */
export function parseItemizedRsyncOutput(lines: string[]): ConnectFileModification[] {
  return lines.flatMap((line) => {
    const [, change = "", name = "", size, time = ""] = itemizedLine.exec(line) ?? [];
    const instruction = instructions[change[0] ?? ""];
    if (size === undefined || instruction === "none") return [];
    const isKnown = change[2] !== "+" && instruction !== "delete" && instruction !== "create";
    return {
      size: Number(size),
      type: instruction === "delete" ? (name.endsWith("/") ? "d" : "-") : types[change[1] ?? ""],
      mtime: Date.parse(time.replace("-", " ")) / 1000,
      path: `./${decodeName(name)}`,
      instruction: isKnown ? "modify" : instruction,
    };
  });
}

/** Gives the file that the last whole line of a piece of output names, and nothing for a piece without a whole line. */
export function findTransferredFile(text: string): { name: string | undefined } | undefined {
  const line = text.split(/\r?\n/).at(-2);
  if (line === undefined) return undefined;
  const name = /Changed:(.*)/.exec(line)?.[1];
  return { name: name && decodeName(name) };
}

/** What can't be printed, and in some languages of the system each letter with an accent, is written as its bytes. */
function decodeName(name: string): string {
  return name.replace(/(\\#[0-7]{3})+/g, (bytes) =>
    Buffer.from(
      bytes
        .split("\\#")
        .slice(1)
        .map((byte) => Number.parseInt(byte, 8)),
    ).toString(),
  );
}
