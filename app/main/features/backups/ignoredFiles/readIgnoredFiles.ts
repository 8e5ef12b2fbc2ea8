import { readFileSync } from "node:fs";

interface Pattern {
  isNegated: boolean;
  expression: RegExp;
}

const isWindows = process.platform === "win32";
const toSlashes = (path: string) => (isWindows ? path.replaceAll("\\", "/") : path);

/** Gives what tells whether restic leaves the file or folder at a path out because of this ignore file. */
export function readIgnoredFiles(ignoreFile: string): (path: string) => boolean {
  const patterns = readFileSync(ignoreFile, "utf8")
    .split("\n")
    .map((line) => line.trim())
    .filter((line) => line && !line.startsWith("#"))
    .map(readPattern);
  return (path) => {
    let isIgnored = false;
    for (const { isNegated, expression } of patterns) {
      if (isIgnored === isNegated && expression.test(toSlashes(path))) isIgnored = !isNegated;
    }
    return isIgnored;
  };
}

/** A pattern that doesn't begin at the root matches anywhere in a path, and with a folder all that is in it. */
function readPattern(line: string): Pattern {
  const isNegated = line.startsWith("!");
  const pattern = toSlashes(expandVariables(isNegated ? line.slice(1) : line));
  const names = pattern.split("/").filter((name) => name && name !== ".");
  // For restic this is a file with that name, which is nowhere.
  if (names.length === 0 && !pattern.startsWith("/")) return { isNegated, expression: /(?!)/ };
  // A folder is not what is in it: people leave out `app/*` and take back a part of that.
  const path = names.map((name) => (name === "**" ? "(?:[^/]+/)*" : `(?=[^/])${toExpression(name)}(?:/|$)`)).join("");
  return { isNegated, expression: new RegExp(`${pattern.startsWith("/") ? "^/" : "(?:^|/)"}${path}`, "u") };
}

function expandVariables(text: string): string {
  return text.replace(/\$(?:(\$)|\{(\w+)\}|(\w+))/g, (_, dollar?: string, braced?: string, plain?: string) =>
    dollar ? "$" : (process.env[(braced ?? plain)!] ?? ""),
  );
}

/** Of one name. On Windows, a backslash is never an escape. */
function toExpression(name: string): string {
  return name.replace(
    /\[(\^?)((?:\\.|[^\]\\])+)\]|\\(.)|[^]/gu,
    (part, negation: string, set?: string, escaped?: string) => {
      if (set) return `[${negation && "^/"}${set.replace(/(\\?[^])(?:-(\\?[^]))?/gu, toRange)}]`;
      if (part === "*") return "[^/]*";
      if (part === "?") return "[^/]";
      return quote(escaped ?? part);
    },
  );
}

/** One that ends before it begins, such as `a-Z`, has no characters. */
function toRange(_: string, first: string, last = first): string {
  const [from, to] = [first, last].map((character) => character.replace(/^\\(?=[^])/u, ""));
  return from!.codePointAt(0)! > to!.codePointAt(0)! ? "" : `${quote(from!)}-${quote(to!)}`;
}

const quote = (character: string) => `\\u{${character.codePointAt(0)!.toString(16)}}`;
