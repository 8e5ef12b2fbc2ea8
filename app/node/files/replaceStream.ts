import { Transform } from "node:stream";
import { StringDecoder } from "node:string_decoder";

/** Receives the match, its groups, its position and the searched text. */
export type Replacer = (match: string, ...details: unknown[]) => string;

export interface ReplaceOptions {
  /** The maximum number of replacements in the whole stream. */
  limit?: number;
  /** Use `latin1` for both to keep all other bytes unchanged, whatever the text's encoding. */
  encodingSrc?: BufferEncoding;
  encodingDest?: BufferEncoding;
  /** Matches of a pattern are always found across two chunks if they have at most this many characters. */
  maxMatchLen?: number;
  /** Replaces the flags of the search pattern. */
  regExpOptions?: string;
  /** A text search ignores case unless this is `false`. */
  ignoreCase?: boolean;
}

/**
 * Replaces text in a stream of bytes, even if a match is split between two chunks. A pattern without the `g` flag is
 * replaced once. `$1` to `$9` in the replacement stand for a pattern's groups; for a text, they mean nothing.
 */
export function replaceStream(
  search: string | RegExp,
  replacement: string | Replacer,
  options: ReplaceOptions = {},
): Transform {
  const { encodingSrc = "utf8", encodingDest = "utf8", regExpOptions, ignoreCase = true } = options;
  const isText = typeof search === "string";
  const source = isText ? search.replace(/[\\^$.*+?()[\]{}|/]/g, "\\$&") : search.source;
  const flags = regExpOptions ?? (isText ? `gm${ignoreCase ? "i" : ""}` : search.flags);
  const pattern = new RegExp(source, flags.includes("g") ? flags : `${flags}g`);
  const keptLength = isText ? search.length : (options.maxMatchLen ?? 100);
  const replace = typeof replacement === "function" ? replacement : isText ? () => replacement : fill(replacement);

  const decoder = new StringDecoder(encodingSrc);
  let left = flags.includes("g") ? (options.limit ?? Infinity) : 1;
  /** Text that the next chunk may change. Some finished text comes before it, for patterns that look behind. */
  let kept = "";
  let finishedLength = 0;

  const replaceMore = (more: string, isLast: boolean): Buffer => {
    const text = kept + more;
    const certainLength = isLast ? Infinity : text.length - keptLength;
    let done = "";
    let end = finishedLength;
    pattern.lastIndex = finishedLength;
    for (const match of left > 0 ? text.matchAll(pattern) : []) {
      // With the next chunk, this match may become longer.
      if (match.index >= certainLength) break;
      done += text.slice(end, match.index) + replace(match[0], ...match.slice(1), match.index, text);
      end = match.index + match[0].length;
      if (--left <= 0) break;
    }
    let keptFrom = Math.max(end, Math.min(certainLength, text.length));
    // An emoji consists of two characters here, which can't be encoded separately.
    if (keptFrom > end && /[\udc00-\udfff]/.test(text.charAt(keptFrom))) keptFrom--;
    finishedLength = Math.min(keptFrom, keptLength);
    kept = text.slice(keptFrom - finishedLength);
    return Buffer.from(done + text.slice(end, keptFrom), encodingDest);
  };

  return new Transform({
    transform(chunk: Buffer, _encoding, callback) {
      callback(null, replaceMore(decoder.write(chunk), false));
    },
    flush(callback) {
      callback(null, replaceMore(decoder.end(), true));
    },
  });
}

function fill(template: string): Replacer {
  return (_match, ...details) => {
    const groups = details.slice(0, -2);
    return template.replace(/\$([1-9])/g, (mark, digit: string) =>
      Number(digit) > groups.length ? mark : ((groups[Number(digit) - 1] as string | undefined) ?? ""),
    );
  };
}
