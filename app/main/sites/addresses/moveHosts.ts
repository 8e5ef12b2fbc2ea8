import { Transform } from "node:stream";
import { createPattern } from "./addressForms.ts";

type Change = (text: string) => string;

/**
 * Of what PHP has serialized, as a dump writes it: with a backslash before each quote. Before each text stands its length.
 */
const serializedPiece = /[aO]:\d+:(?:\\"[^"]*":\d+:)?\{|\}|N;|[bidrR]:[^;{}"]*;|E:\d+:\\"[^"]*";|s:(\d+):\\"/y;

const name = /`(?:[^`]|``)+`/g;
/** With the name of a column, its type, and perhaps its size. */
const columnStart = new RegExp(String.raw`^ {2}(${name.source}) (\w+)(?:\((\d+)\))?`);

/** Of types for which a dump names none. */
const sizes: Record<string, number> = {
  tinytext: 255,
  tinyblob: 255,
  text: 65_535,
  blob: 65_535,
  mediumtext: 16_777_215,
  mediumblob: 16_777_215,
  // Take nothing but the values in their definition, which stay as they are.
  enum: 0,
  set: 0,
};

interface Column {
  size: number;
  /** Whether the size is in bytes, and not in characters. */
  hasBytes: boolean;
}

/**
 * Gives the new host to all addresses in a dump that have one of the others. Of hosts that begin alike, the longest has to
 * come first. Texts that would get too long for their column stay as they are, since servers would cut them off.
 */
export function moveHosts(hosts: string[], newHost: string): Transform {
  const oldHosts = hosts.filter((host) => host !== newHost);
  // The texts of page builders have a backslash before each slash.
  const pattern = new RegExp(String.raw`(?<=//|\\\\/\\\\/)(?:${hosts.map(createPattern).join("|")})`, "g");
  /** Of the table whose rows follow, by their names. */
  let columns = new Map<string, Column>();
  /** In the order of the values in a row. */
  let rowColumns: (Column | undefined)[] = [];
  const changeValue = (value: string, index: number) => {
    const changed = changeSerialized(value, (text) => text.replace(pattern, newHost));
    const column = rowColumns[index];
    return !column || changed.length <= column.size || measureText(changed, column) <= column.size ? changed : value;
  };
  return changeLines((line) => {
    if (line.startsWith("CREATE TABLE")) columns = new Map();
    const [, column, type, size] = columnStart.exec(line) ?? [];
    if (type) {
      columns.set(column!, { size: sizes[type] ?? Number(size ?? Infinity), hasBytes: /text|blob|binary/.test(type) });
    }
    const isStatement = line.startsWith("INSERT INTO");
    const hasAddress = (isStatement || line.startsWith("(")) && oldHosts.some((host) => line.includes(host));
    if (isStatement && (hasAddress || line.endsWith(" VALUES"))) {
      // Dumps name the columns when they leave out some, such as those that the server fills by itself.
      const [, ...names] = line.slice(0, line.indexOf(" VALUES")).match(name) ?? [];
      rowColumns = names.length > 0 ? names.map((each) => columns.get(each)) : [...columns.values()];
    }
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
function measureText(value: string, { hasBytes }: Column): number {
  const bytes = value.replace(/\\./gs, " ");
  // All but the first byte of a character are in this range.
  return (hasBytes ? bytes : bytes.replace(/[\x80-\xBF]/g, "")).length;
}

/** How long the dump writes the character at this position. */
const measure = (text: string, position: number) => (text[position] === "\\" ? 2 : 1);
