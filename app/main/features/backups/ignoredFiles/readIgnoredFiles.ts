import { readFileSync } from "node:fs";
import { relative } from "node:path";

interface Pattern {
  isNegated: boolean;
  /** Begins at the root. Any other pattern matches anywhere in the site. */
  isAbsolute: boolean;
  names: string[];
}

const isWindows = process.platform === "win32";
/** As the first name in a path. */
const isDrive = isWindows ? /^[a-z]:$/i : /(?!)/;
const toSlashes = (path: string) => (isWindows ? path.replaceAll("\\", "/") : path);

/** Gives what tells whether the site's backups leave the file or folder at a path out because of this ignore file. */
export function readIgnoredFiles(ignoreFile: string, siteFolder: string): (path: string) => boolean {
  const patterns = readPatterns(ignoreFile).map((pattern) => ({ ...pattern, expression: describePath(pattern) }));
  return (path) => {
    const [whole, inSite] = [path, relative(siteFolder, path)].map(toSlashes);
    let isIgnored = false;
    for (const { isAbsolute, isNegated, expression } of patterns) {
      if (isIgnored === isNegated && expression.test((isAbsolute ? whole : inSite)!)) isIgnored = !isNegated;
    }
    return isIgnored;
  };
}

/**
 * The same for restic. By themselves, the patterns would also match the folders above a site, and then nothing of it would be
 * stored. `siteFolder` is a pattern too.
 */
export function listIgnoredFiles(ignoreFile: string, siteFolder: string): string[] {
  return readPatterns(ignoreFile).map(({ isAbsolute, isNegated, names }) => {
    const start = isAbsolute ? "" : names[0] === "**" ? siteFolder : `${siteFolder}/**`;
    const path = isDrive.test(names[0] ?? "") ? names.join("/") : `${start}/${names.join("/")}`;
    return (isNegated ? "!" : "") + path.replaceAll("$", "$$$$");
  });
}

function readPatterns(ignoreFile: string): Pattern[] {
  return (
    readFileSync(ignoreFile, "utf8")
      .split("\n")
      .map((line) => line.trim())
      .filter((line) => line && !line.startsWith("#"))
      .map(readPattern)
      // A mere "." is a file with that name, which is nowhere.
      .filter(({ isAbsolute, names }) => isAbsolute || names.length > 0)
  );
}

function readPattern(line: string): Pattern {
  const isNegated = line.startsWith("!");
  const pattern = toSlashes(expandVariables(isNegated ? line.slice(1) : line));
  const names = pattern.split("/").filter((name) => name && name !== ".");
  return { isNegated, isAbsolute: pattern.startsWith("/") || isDrive.test(names[0] ?? ""), names };
}

/** With a folder, it matches all that is in it. */
function describePath({ isAbsolute, names }: Pattern): RegExp {
  // A folder is not what is in it: people leave out `app/*` and take back a part of that.
  const path = names.map((name) => (name === "**" ? "(?:[^/]+/)*" : `(?=[^/])${toExpression(name)}(?:/|$)`)).join("");
  return new RegExp(`${isAbsolute ? "^/?" : "(?:^|/)"}${path}`, "u");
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
