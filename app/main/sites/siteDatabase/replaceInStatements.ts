import type { FileHandle } from "node:fs/promises";
import { Transform } from "node:stream";

/** What to replace in SQL. The pattern is global, and what it finds is at most 200 characters long. */
export interface StatementChange {
  pattern: RegExp;
  /** Gets the match and its groups. */
  replace: (match: string, ...groups: (string | undefined)[]) => string;
}

/** Between two pieces of a stream this much is looked at again. */
const longestMatch = 200;

/** Comments for certain servers are statements. At the beginning of a line the client takes any two dashes for one. */
const beginning = /['"`#]|--(?=\s)|^--|\/\*(?!M?!)/gm;
/** What to look for after each beginning: its end, or an escaped character, which is none. */
const endings: Record<string, RegExp> = {
  "'": /'|\\[^]/g,
  '"': /"|\\[^]/g,
  "`": /`/g,
  "#": /\n/g,
  "--": /\n/g,
  "/*": /\*\//g,
};

/** Whether a file has anything to replace, be it only within its values. */
export async function mayChange(file: FileHandle, { pattern, replace }: StatementChange): Promise<boolean> {
  // Each read may have to wait until other files are done.
  const buffer = Buffer.allocUnsafe(1024 * 1024);
  // From 128 KB on, texts cost the engine far more time or memory.
  const textLength = 120_000;
  let position = 0;
  for (;;) {
    const { bytesRead } = await file.read(buffer, 0, buffer.length, position);
    for (let start = 0; start < bytesRead; start += textLength - longestMatch) {
      const text = buffer.toString("latin1", start, Math.min(start + textLength, bytesRead));
      if (text.replace(pattern, replace) !== text) return true;
    }
    if (bytesRead <= longestMatch) return false;
    position += bytesRead - longestMatch;
  }
}

/**
 * Replaces in SQL of any size, but not within values, names and comments. All else passes byte for byte, whatever its
 * encoding.
 */
export function replaceInStatements({ pattern, replace }: StatementChange): Transform {
  /** Begins with one character that is done, since it tells whether a line begins after it. */
  let kept = "\n";
  /** What the value, name or comment began with that reaches into the kept text. */
  let opened = "";

  const replaceMore = (more: string, isLast: boolean): Buffer => {
    const text = kept + more;
    const certainLength = isLast ? text.length : text.length - longestMatch;
    let done = "";
    let doneLength = 1;
    let position = 1;
    const walkTo = (end: number) => {
      while (position < end) {
        const token = opened ? endings[opened]! : beginning;
        token.lastIndex = position;
        const match = token.exec(text);
        if (!match || match.index >= end) {
          position = end;
        } else {
          position = token.lastIndex;
          if (!opened) opened = match[0];
          else if (!match[0].startsWith("\\")) opened = "";
        }
      }
    };

    pattern.lastIndex = position;
    for (const match of text.matchAll(pattern)) {
      if (match.index >= certainLength) break;
      walkTo(match.index);
      if (opened) continue;
      const [found, ...groups] = match;
      done += text.slice(doneLength, match.index) + replace(found, ...groups);
      doneLength = position = match.index + match[0].length;
    }
    walkTo(certainLength);
    kept = text.slice(position - 1);
    return Buffer.from(done + text.slice(doneLength, position), "latin1");
  };

  return new Transform({
    // The client reads a statement of a megabyte at once, and then none until the server is done with it.
    readableHighWaterMark: 1024 * 1024,
    transform(chunk: Buffer, _encoding, callback) {
      callback(null, replaceMore(chunk.toString("latin1"), false));
    },
    flush(callback) {
      callback(null, replaceMore("", true));
    },
  });
}
