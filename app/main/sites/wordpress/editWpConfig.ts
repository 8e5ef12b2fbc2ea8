import { isUtf8 } from "node:buffer";
import { readFile, realpath, stat } from "node:fs/promises";
import { replaceFile } from "../../../node/files/replaceFile.ts";

/** Gives the new content. The file keeps its rights, and the encoding that an old editor has given it. */
export async function editWpConfig(configPath: string, edit: (code: string) => string): Promise<string> {
  const path = await realpath(configPath);
  const bytes = await readFile(path);
  const encoding = isUtf8(bytes) ? "utf8" : "latin1";
  const code = bytes.toString(encoding);
  const edited = edit(code);
  if (edited !== code) replaceFile(path, Buffer.from(edited, encoding), { mode: (await stat(path)).mode });
  return edited;
}
