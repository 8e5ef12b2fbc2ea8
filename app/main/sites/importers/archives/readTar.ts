import { createReadStream } from "node:fs";
import type { ReadEntry, TarReader } from "tar";
import { decodeTarNames } from "./decodeTarNames.ts";

/** A little more than gzip reaches with a file of zeros. Whatever grows further was made to fill the disk. */
const maxDecompressionRatio = 1100;

interface Options {
  onRead?: (length: number) => void;
  /** Fails if the archive has no mark at its end. Some programs write none, but without one it may also be cut off. */
  requiresEnd?: boolean;
}

/** Opens an archive that may be compressed, by its path or while it arrives. Fails while reading if it is damaged. */
export async function openTar(
  source: string | AsyncIterable<Uint8Array>,
  { onRead = () => {}, requiresEnd = false }: Options = {},
): Promise<TarReader> {
  const tar = await import("tar");
  const uncompressed = { name: "tar", headLength: 0, detect: () => true, decompress: () => new TransformStream() };
  const codecs = [...tar.zlibCodecs(), uncompressed].map((codec) => ({
    ...codec,
    decompress: () => {
      const { readable, writable } = codec.decompress();
      return { writable, readable: readable.pipeThrough(decodeTarNames(tar, requiresEnd)) };
    },
  }));
  const input = typeof source === "string" ? readFile(source, onRead) : source;
  return new tar.TarReader(input, { strict: true, codecs, maxDecompressionRatio });
}

async function* readFile(path: string, onRead: (length: number) => void): AsyncGenerator<Uint8Array> {
  for await (const chunk of createReadStream(path, { highWaterMark: 1024 * 1024 })) {
    onRead((chunk as Buffer).length);
    yield chunk as Buffer;
  }
}

/** Gives the content of the entry that was read last. */
export async function* readBody(reader: TarReader, entry: ReadEntry): AsyncGenerator<Uint8Array> {
  for (;;) {
    const block = reader.readBody(entry);
    if (block === null) return;
    if (block) yield block;
    else await reader.fill();
  }
}

/** The archive holds only parts of a file, and a map of where they belong. */
export class SparseFileError extends Error {
  constructor(name: string) {
    super(
      `"${name}" was packed with the option "--sparse", which Orvel can't read. Pack the archive again without it.`,
    );
  }
}

/** Without the beginning that `tar` adds when somebody packs the folder that they are in. */
export const readTarName = ({ path, type }: ReadEntry): string => {
  const name = path.replace(/^(\.\/+)+/, "");
  if (type === "SparseFile") throw new SparseFileError(name);
  return type === "Directory" && name && !name.endsWith("/") ? `${name}/` : name;
};
