import { isUtf8 } from "node:buffer";

/** What a transfer would do with a file or folder. */
export interface ConnectFileModification {
  /** Of the side that sends. */
  size: number;
  /** "d" for a folder. Links are told by their instruction: only they are created without being a folder. */
  type: "-" | "d";
  /** In seconds since 1970. */
  mtime: number;
  /** Begins with "./". Folders have no slash at their end. */
  path: string;
  instruction: "upload" | "download" | "create" | "delete" | "modify";
}

/** With which rsync ends after it has transferred all but a few files. */
export const unreadableFilesCode = 23;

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

/** Other lines count for nothing. */
export function parseItemizedRsyncOutput(lines: string[]): ConnectFileModification[] {
  return lines.flatMap((line) => {
    const [, change = "", name = "", size, time = ""] = itemizedLine.exec(line) ?? [];
    const instruction = instructions[change[0] ?? ""];
    if (size === undefined || !instruction || instruction === "none") return [];
    const isKnown = change[2] !== "+" && instruction !== "delete" && instruction !== "create";
    return {
      size: Number(size),
      type: name.endsWith("/") ? "d" : "-",
      mtime: Date.parse(time.replace("-", " ")) / 1000,
      path: `./${decodeName(name.replace(/\/$/, ""))}`,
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

const escapedByte = /\\#([0-7]{3})/g;

/** rsync writes each byte that isn't printable ASCII as a number. A name that is no UTF-8 stays in that form. */
export function decodeName(name: string): string {
  if (!name.includes(String.raw`\#`)) return name;
  const bytes = encodeName(name);
  const text = bytes.toString();
  return isUtf8(bytes) && text.search(escapedByte) === -1 ? text : name;
}

/** Gives the bytes of a name that was decoded. */
export function encodeName(name: string): Buffer {
  return Buffer.concat(
    name
      .split(escapedByte)
      .map((part, index) => (index % 2 === 1 ? Buffer.from([Number.parseInt(part, 8)]) : Buffer.from(part))),
  );
}
