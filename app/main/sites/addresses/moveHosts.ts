import { Transform } from "node:stream";
import { createPattern } from "./addressForms.ts";

type Change = (text: string) => string;

/**
 * Of what PHP has serialized, as a dump writes it: with a backslash before each quote. Before each text stands its length.
 */
const serializedPiece = /[aO]:\d+:(?:\\"[^"]*":\d+:)?\{|\}|N;|[bidrR]:[^;{}"]*;|E:\d+:\\"[^"]*";|s:(\d+):\\"/y;

/** With the type of a column, and perhaps its size. */
const columnStart = /^ {2}`(?:[^`]|``)+` (\w+)(?:\((\d+)\))?/;

/** In bytes, of types for which a dump names no size. That of others is in characters. */
const textSizes: Record<string, number> = { tinytext: 255, text: 65_535, mediumtext: 16_777_215 };

/**
 * Gives the new host to all addresses in a dump that have one of the others. Of hosts that begin alike, the longest has to
 * come first. Texts that would get too long for their column stay as they are, since servers would cut them off.
 */
export function moveHosts(hosts: string[], newHost: string): Transform {
  const oldHosts = hosts.filter((host) => host !== newHost);
  // The texts of page builders have a backslash before each slash.
  const pattern = new RegExp(String.raw`(?<=//|\\\\/\\\\/)(?:${hosts.map(createPattern).join("|")})`, "g");
  /** Of the table whose rows follow. */
  let columns: { type: string; size: number }[] = [];
  const changeValue = (value: string, index: number) => {
    const changed = changeSerialized(value, (text) => text.replace(pattern, newHost));
    const column = columns[index];
    return !column || changed.length <= column.size || measureText(changed, column.type) <= column.size
      ? changed
      : value;
  };
  return changeLines((line) => {
    if (line.startsWith("CREATE TABLE")) columns = [];
    const [, type, size] = columnStart.exec(line) ?? [];
    if (type) columns.push({ type, size: textSizes[type] ?? Number(size ?? Infinity) });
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
function changeRows(line: string, change: (value: string, column: number) => string): string {
  let changed = "";
  let start = 0;
  let column = 0;
  let isValue = false;
  // The names of the table and its columns may come first. MariaDB begins a line for each row.
  const firstRow = line.startsWith("(") ? 0 : line.indexOf(" VALUES (");
  if (firstRow < 0) return line;
  for (let position = firstRow; position < line.length; position += measure(line, position)) {
    const character = line[position];
    if (!isValue && character === "(") column = 0;
    if (!isValue && character === ",") column++;
    if (character !== "'") continue;
    const part = line.slice(start, position);
    changed += `${isValue ? change(part, column) : part}'`;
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

/** As its column does. */
function measureText(value: string, type: string): number {
  const bytes = value.replace(/\\./gs, " ");
  // All but the first byte of a character are in this range.
  return (type in textSizes ? bytes : bytes.replace(/[\x80-\xBF]/g, "")).length;
}

/** How long the dump writes the character at this position. */
const measure = (text: string, position: number) => (text[position] === "\\" ? 2 : 1);
