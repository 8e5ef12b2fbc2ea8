import { appendFileSync, closeSync, openSync, readSync, writeSync } from "node:fs";
import { availableParallelism } from "node:os";
import { crc32 } from "node:zlib";
import { Deflater } from "./Deflater.ts";
import { formatDirectory, formatLocalHeader, type ZipEntry } from "./zipRecords.ts";

type EntryInfo = Pick<ZipEntry, "name" | "mode" | "modified">;

const blockSize = 256 * 1024;

/** Leaves room for content that grows when it is compressed. */
const hugeSize = 0xf0_00_00_00;

/** To compress these again would take long and save nothing. */
const packedFiles =
  /\.(7z|aac|avif|br|bz2|docx|flac|gif|gz|heic|jpe?g|m4[av]|mkv|mov|mp[34]|og[agv]|pptx|png|rar|tgz|webm|webp|woff2?|xlsx|xz|zip|zst)$/i;

/** Writes a zip archive. Compresses files side by side, and long files in blocks. */
export class ZipWriter {
  readonly #file: number;
  readonly #onWritten: (count: number) => void;
  readonly #entries: ZipEntry[] = [];
  readonly #idle = Array.from({ length: availableParallelism() * 2 }, () => new Deflater());
  readonly #running = new Set<Promise<void>>();
  #position = 0;

  constructor(file: number, onWritten: (count: number) => void = () => {}) {
    this.#file = file;
    this.#onWritten = onWritten;
  }

  async addFile(info: EntryInfo, path: string, size: number): Promise<void> {
    const file = openSync(path, "r");
    try {
      if (size === 0 || packedFiles.test(path)) this.#copy(createEntry(info, size), file, size);
      else if (size <= blockSize) await this.#deflate(createEntry(info, size, true), readBlock(file, 0, size));
      else await this.#deflateBlocks(createEntry(info, size, true), file, size);
    } finally {
      closeSync(file);
    }
  }

  addText(info: EntryInfo, text = ""): void {
    const entry = createEntry(info, text.length);
    const content = Buffer.from(text);
    count(entry, content);
    this.#begin(entry, content);
    this.#end(entry)
  }

  async finish(): Promise<void> {
    await Promise.all(this.#running);
    appendFileSync(this.#file, Buffer.concat([...formatDirectory(this.#entries, this.#position)]));
  }

  #copy(entry: ZipEntry, file: number, size: number) {
    let start = 0;
    do {
      const block = readBlock(file, start, Math.min(blockSize, size - start));
      count(entry, block);
      if (start === 0) this.#begin(entry, block); else this.#append(entry, block);
      start += blockSize;
    } while (start < size);
    this.#end(entry);
  }

  async #deflate(entry: ZipEntry, content: Buffer) {
    count(entry, content);
    while (this.#idle.length === 0) await Promise.race(this.#running);
    const deflater = this.#idle.pop()!;
    const task = deflater.deflate(content, true).then((packed) => {
      this.#idle.push(deflater);
      this.#running.delete(task);
      this.#begin(entry, packed);
      this.#end(entry);
    });
    this.#running.add(task);
  }

  async #deflateBlocks(entry: ZipEntry, file: number, size: number) {
    await Promise.all(this.#running);
    const waiting: Promise<Buffer>[] = [];
    const writeNext = async () => { const packed = (await waiting.shift()!); if (entry.position < 0) this.#begin(entry, packed); else this.#append(entry, packed); };
    for (let start = 0, i = 0; start < size; start += blockSize, i++) {
      const block = readBlock(file, start, Math.min(blockSize, size - start));
      count(entry, block);
      if (waiting.length === this.#idle.length) await writeNext();
      waiting.push(this.#idle[i % this.#idle.length]!.deflate(block, start + blockSize >= size));
    }
    while (waiting.length) await writeNext();
    this.#end(entry);
  }

  #begin(entry: ZipEntry, content: Buffer) {
    entry.position = this.#position;
    entry.packedSize = content.length;
    const header = formatLocalHeader(entry);
    appendFileSync(this.#file, header);
    appendFileSync(this.#file, content);
    this.#position += header.length + content.length;
  }
  #append(entry: ZipEntry, content: Buffer) {
    entry.packedSize += content.length;
    appendFileSync(this.#file, content);
    this.#position += content.length;
  }
  #end(entry: ZipEntry) {
    const header = formatLocalHeader(entry);
    if (entry.size > blockSize) writeSync(this.#file, header, 0, header.length, entry.position);
    this.#entries.push(entry);
    this.#onWritten(this.#entries.length);
  }
}

function count(entry: ZipEntry, content: Buffer) { entry.crc = crc32(content, entry.crc); entry.size += content.length; }

function createEntry(info: EntryInfo, size: number, isDeflated = false): ZipEntry {
  return { ...info, isDeflated, isHuge: size >= hugeSize, crc: 0, size: 0, packedSize: 0, position: -1 };
}

function readBlock(file: number, start: number, length: number): Buffer {
  const buffer = Buffer.allocUnsafe(length);
  return buffer.subarray(0, readSync(file, buffer, 0, length, start));
}
