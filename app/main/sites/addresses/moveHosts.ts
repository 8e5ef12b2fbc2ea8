import { Transform } from "node:stream";
import { createPattern } from "./addressForms.ts";

type Change = (text: string) => string;

/**
 * Of what PHP has serialized, as a dump writes it: with a backslash before each quote. Before each text stands its length.
 */
const serializedPiece = /[aO]:\d+:(?:\\"[^"]*":\d+:)?\{|\}|N;|[bidrR]:[^;{}"]*;|E:\d+:\\"[^"]*";|s:(\d+):\\"/y;

/** By which a dump sets what its server does with values that don't fit. */
const modeStart = "/*!40101 SET @OLD_SQL_MODE=@@SQL_MODE, SQL_MODE='";

interface MoveOptions {
  /** Lets the server refuse addresses that have become too long for their column. By default it cuts them off. */
  isStrict?: boolean;
}

/**
 * Gives the new host to all addresses in a dump that have one of the others. Of hosts that begin alike, the longest has to
 * come first.
 */
export function moveHosts(hosts: string[], newHost: string, { isStrict = false }: MoveOptions = {}): Transform {
  const oldHosts = hosts.filter((host) => host !== newHost);
  // The texts of page builders have a backslash before each slash.
  const pattern = new RegExp(String.raw`(?<=//|\\\\/\\\\/)(?:${hosts.map(createPattern).join("|")})`, "g");
  const changeValue: Change = (value) => changeSerialized(value, (text) => text.replace(pattern, newHost));
  return changeLines((line) => {
    if (isStrict && line.startsWith(modeStart)) return line.replace(modeStart, `${modeStart}STRICT_ALL_TABLES,`);
    const hasAddress = /^INSERT INTO|^\(/.test(line) && oldHosts.some((host) => line.includes(host));
    return hasAddress ? changeRows(line, changeValue) : line;
  });
}

/** All other bytes stay as they are, whatever their encoding. */
function changeLines(change: Change): Transform {
  let pieces: string[] = [];
  const changeAll = () => Buffer.from(pieces.join("").split("\n").map(change).join("\n"), "latin1");
  return new Transform({
    transform(chunk: Buffer, _encoding, callback) {
      const end = chunk.lastIndexOf("\n") + 1;
      pieces.push(chunk.toString("latin1", 0, end || chunk.length));
      if (end === 0) return callback();
      const lines = changeAll();
      pieces = [chunk.toString("latin1", end)];
      callback(null, lines);
    },
    flush(callback) {
      callback(null, changeAll());
    },
  });
}

/** The values stay as the dump writes them, since neither hosts nor numbers need a backslash. */
function changeRows(line: string, change: Change): string {
  let changed = "";
  let start = 0;
  let isValue = false;
  // The names of the table and its columns may come first. MariaDB begins a line for each row.
  const firstRow = line.startsWith("(") ? 0 : line.indexOf(" VALUES (");
  if (firstRow < 0) return line;
  for (let position = firstRow; position < line.length; position += measure(line, position)) {
    if (line[position] !== "'") continue;
    const part = line.slice(start, position);
    changed += `${isValue ? change(part) : part}'`;
    start = position + 1;
    isValue = !isValue;
  }
  return changed + line.slice(start);
}

/** The texts in what PHP has serialized may have become longer or shorter. What can't be read stays as it is. */
function changeSerialized(value: string, change: Change): string {
  const plain = change(value);
  if (plain === value || !/^[aOs]:\d+:/.test(value)) return plain;
  let changed = "";
  let position = 0;
  while (position < value.length) {
    serializedPiece.lastIndex = position;
    const [piece, length] = serializedPiece.exec(value) ?? [];
    if (!piece) return value;
    position += piece.length;
    if (length === undefined) {
      changed += piece;
      continue;
    }
    const start = position;
    for (let left = Number(length); left > 0 && position < value.length; left--) position += measure(value, position);
    if (!value.startsWith(String.raw`\";`, position)) return value;
    const text = value.slice(start, position);
    const changedText = changeSerialized(text, change);
    changed += String.raw`s:${Number(length) + changedText.length - text.length}:\"${changedText}\";`;
    position += 3;
  }
  return changed;
}

/** How long the dump writes the character at this position. */
const measure = (text: string, position: number) => (text[position] === "\\" ? 2 : 1);
