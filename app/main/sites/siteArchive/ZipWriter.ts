import { appendFileSync, closeSync, fsyncSync, openSync, readSync, writeSync } from "node:fs";
import { availableParallelism } from "node:os";
import { crc32 } from "node:zlib";
import { deflateEnd, Deflater } from "./Deflater.ts";
import { formatDirectory, formatLocalHeader, type ZipEntry } from "./zipRecords.ts";

export type EntryInfo = Pick<ZipEntry, "name" | "mode" | "modified">;

const blockSize = 256 * 1024;
/** Twice as many as can work, so that each has its next text at once. */
const deflaterCount = availableParallelism() * 2;

/** Leaves room for content that grows when it is compressed. */
const hugeSize = 0xf0_00_00_00;

/** To compress these again would take long and save nothing. */
const compressedFiles =
  /\.(7z|aac|avif|br|bz2|docx|flac|gif|gz|heic|jpe?g|m4[av]|mkv|mov|mp[34]|og[agv]|pptx|png|rar|tgz|webm|webp|woff2?|xlsx|xz|zip|zst)$/i;

/**
 * Writes a zip archive. Compresses short files side by side, and long ones in blocks. Only this takes place in other
 * threads. To read and write there too would take longer, since most files are short.
 */
export class ZipWriter {
  readonly #file: number;
  readonly #onWritten: (count: number) => void;
  readonly #entries: ZipEntry[] = [];
  readonly #idleDeflaters = Array.from({ length: deflaterCount }, () => new Deflater());
  readonly #shortFiles = new Set<Promise<void>>();
  readonly #copyBuffer = Buffer.allocUnsafe(blockSize);
  #position = 0;

  /**
   * There must be no file at this path yet. Nobody else can read it, since sites have passwords and dumps. `onWritten`
   * receives the number of entries so far.
   */
  constructor(path: string, onWritten: (count: number) => void = () => {}) {
    this.#file = openSync(path, "wx", 0o600);
    this.#onWritten = onWritten;
  }

  /** Fails at once if the file can't be opened. Then the archive has no entry for it and is still good. */
  async addFile(info: EntryInfo, path: string, size: number): Promise<void> {
    const file = openSync(path, "r");
    try {
      const isDeflated = size > 0 && !compressedFiles.test(path);
      const entry = createEntry(info, { isDeflated, isHuge: size >= hugeSize });
      if (!isDeflated) this.#copy(entry, file, size);
      else if (size <= blockSize) await this.#deflateShortFile(entry, file, size);
      else await this.#deflateLongFile(entry, file, size);
    } finally {
      closeSync(file);
    }
  }

  /** For folders, links and texts. */
  addText(info: EntryInfo, text = ""): void {
    const entry = createEntry(info);
    const content = Buffer.from(text);
    count(entry, content);
    this.#write(entry, content);
    this.#complete(entry);
  }

  /** Resolves when all files that were added are in the archive. */
  async settle(): Promise<void> {
    await Promise.all(this.#shortFiles);
  }

  /** Resolves when the whole archive has reached the disk. */
  async finish(): Promise<void> {
    await this.settle();
    for (const chunk of formatDirectory(this.#entries, this.#position)) appendFileSync(this.#file, chunk);
    fsyncSync(this.#file);
  }

  async [Symbol.asyncDispose](): Promise<void> {
    // After a failure, the others still want to write.
    await Promise.allSettled(this.#shortFiles);
    closeSync(this.#file);
  }

  #copy(entry: ZipEntry, file: number, size: number): void {
    for (let start = 0; start === 0 || start < size; start += blockSize) {
      this.#write(entry, readBlock(entry, file, start, size, this.#copyBuffer));
    }
    this.#complete(entry);
  }

  async #deflateShortFile(entry: ZipEntry, file: number, size: number): Promise<void> {
    const content = readBlock(entry, file, 0, size);
    while (this.#idleDeflaters.length === 0) await Promise.race(this.#shortFiles);
    const task = this.#deflate(content).then((compressed) => {
      this.#write(entry, compressed);
      this.#complete(entry);
      this.#shortFiles.delete(task);
    });
    // Whoever waits for it next learns of a failure.
    task.catch(() => {});
    this.#shortFiles.add(task);
  }

  async #deflateLongFile(entry: ZipEntry, file: number, size: number): Promise<void> {
    // Nothing else may be written between its blocks.
    await this.settle();
    const blocks: Promise<Buffer>[] = [];
    for (let start = 0; start < size; start += blockSize) {
      const content = readBlock(entry, file, start, size);
      if (blocks.length === deflaterCount) this.#write(entry, await blocks.shift()!);
      blocks.push(this.#deflate(content));
    }
    for (const block of blocks) this.#write(entry, await block);
    this.#complete(entry);
  }

  async #deflate(content: Buffer): Promise<Buffer> {
    const deflater = this.#idleDeflaters.pop()!;
    const compressed = await deflater.deflate(content);
    this.#idleDeflaters.push(deflater);
    return compressed;
  }

  #write(entry: ZipEntry, content: Buffer): void {
    if (entry.position === undefined) {
      entry.position = this.#position;
      this.#append(formatLocalHeader(entry));
    }
    entry.compressedSize += content.length;
    this.#append(content);
  }

  #append(chunk: Buffer): void {
    appendFileSync(this.#file, chunk);
    this.#position += chunk.length;
  }

  #complete(entry: ZipEntry): void {
    if (entry.isDeflated) this.#write(entry, deflateEnd);
    // Only now are the sizes known that belong into it.
    const header = formatLocalHeader(entry);
    writeSync(this.#file, header, 0, header.length, entry.position);
    this.#onWritten(this.#entries.push(entry));
  }
}

function createEntry(info: EntryInfo, kind = { isDeflated: false, isHuge: false }): ZipEntry {
  return { ...info, ...kind, crc: 0, size: 0, compressedSize: 0 };
}

function count(entry: ZipEntry, content: Buffer): void {
  entry.crc = crc32(content, entry.crc);
  entry.size += content.length;
}

/** Reads no more than the size that the file had at first, since a log may grow faster than it is read. */
function readBlock(entry: ZipEntry, file: number, start: number, size: number, buffer?: Buffer): Buffer {
  const length = Math.min(blockSize, size - start);
  const target = buffer ?? Buffer.allocUnsafe(length);
  const content = target.subarray(0, readSync(file, target, 0, length, start));
  count(entry, content);
  return content;
}
