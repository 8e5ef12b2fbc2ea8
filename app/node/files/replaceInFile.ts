import { randomUUID } from "node:crypto";
import { createReadStream, createWriteStream, readFileSync, realpathSync, statSync } from "node:fs";
import { realpath, rename, rm, stat } from "node:fs/promises";
import type { Transform } from "node:stream";
import { pipeline } from "node:stream/promises";
import { replaceFile } from "./replaceFile.ts";
import { type ReplaceOptions, type Replacer, replaceStream } from "./replaceStream.ts";

/**
 * Replaces text in a file as `String.replace` does: a string only once, and with `$&` and `$1` in the replacement. For
 * new code: today's files may be large.
 */
export function replaceInFile(path: string, search: string | RegExp, replacement: string): void {
  const file = realpathSync(path);
  replaceFile(file, readFileSync(file, "utf8").replace(search, replacement), { mode: statSync(file).mode });
}

/**
 * Replaces text in a file of any size with `replaceStream`, one pair after the other. The file only changes when
 * everything is done.
 */
export async function replaceInFileAsync(
  path: string,
  replacements: [search: string | RegExp, replacement: string | Replacer][],
  options?: ReplaceOptions,
): Promise<void> {
  await rewriteFile(
    path,
    replacements.map(([search, replacement]) => replaceStream(search, replacement, options)),
  );
}

/** Passes a file of any size through the transforms, and replaces the file when the result is complete. */
export async function rewriteFile(path: string, transforms: Transform[]): Promise<void> {
  const file = await realpath(path);
  // Use the same folder, because a file can't be renamed to another file system.
  const temporaryPath = `${file}.${randomUUID()}.tmp`;
  try {
    const { mode } = await stat(file);
    await pipeline([createReadStream(file), ...transforms, createWriteStream(temporaryPath, { mode })]);
    await rename(temporaryPath, file);
  } catch (error) {
    await rm(temporaryPath, { force: true });
    throw error;
  }
}
