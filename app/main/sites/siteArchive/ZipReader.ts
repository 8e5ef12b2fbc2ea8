import { isUtf8 } from "node:buffer";
import { readSync } from "node:fs";
import { type FileHandle, open } from "node:fs/promises";
import { pipeline } from "node:stream";
import { crc32, createInflateRaw, inflateRawSync } from "node:zlib";

/** One file, folder or link, as the list at the end of the archive describes it. */
export interface ZipItem {
  /** With forward slashes. The name of a folder ends in one. */
  name: string;
  /** As on Unix, with the type of the file. 0 if the archive comes from another system. */
  mode: number;
  modified: Date;
  flags: number;
  method: number;
  crc: number;
  packedSize: number;
  size: number;
  /** Where it begins in the archive. */
  position: number;
}

const max32 = 0xff_ff_ff_ff;
const endLength = 22;
const maxCommentLength = 0xff_ff;
/** A list for about a million files. */
const maxDirectoryLength = 128 * 1024 * 1024;
/** Larger files don't get into memory as a whole. */
const largeSize = 8 * 1024 * 1024;
const blockSize = 1024 * 1024;

/** Reads zip archives that any program may have written. Nothing in them is trusted: not the sizes, not the names. */
export class ZipReader {
  readonly items: ZipItem[];
  readonly #archive: FileHandle;

  private constructor(archive: FileHandle, items: ZipItem[]) {
    this.#archive = archive;
    this.items = items;
  }

  static async open(path: string): Promise<ZipReader> {
    const archive = await open(path);
    try {
      return new ZipReader(archive, parseDirectory(await readDirectory(archive)));
    } catch (error) {
      await archive.close();
      throw error;
    }
  }

  find(name: string): ZipItem | undefined {
    return this.items.find((item) => item.name === name);
  }

  async readText(item: ZipItem, maxSize: number): Promise<string> {
    if (item.size > maxSize) throw new Error(`${item.name} is too large.`);
    const blocks: Buffer[] = [];
    for await (const block of this.read(item)) blocks.push(block);
    return Buffer.concat(blocks).toString();
  }

  /** Gives the content of a file in blocks, and fails at the end if it is not what the archive says it is. */
  async *read(item: ZipItem): AsyncGenerator<Buffer> {
    let size = 0;
    let crc = 0;
    for await (const block of this.#unpack(item)) {
      size += block.length;
      if (size > item.size) break;
      crc = crc32(block, crc);
      yield block;
    }
    if (size !== item.size || crc !== item.crc) throw new Error(`"${item.name}" is damaged in the archive.`);
  }

  async [Symbol.asyncDispose](): Promise<void> {
    await this.#archive.close();
  }

  #unpack(item: ZipItem): Iterable<Buffer> | AsyncIterable<Buffer> {
    const { name, flags, method, packedSize, size } = item;
    if (flags & 1) throw new Error("The archive is protected by a password.");
    if (method !== 0 && method !== 8) throw new Error(`"${name}" is packed in a way that Orvel can't read.`);
    const header = this.#readBlock(item.position, 30);
    const position = item.position + 30 + header.readUInt16LE(26) + header.readUInt16LE(28);
    if (method === 0) return this.#readBlocks(position, packedSize);
    if (Math.max(size, packedSize) > largeSize) {
      const packed = this.#archive.createReadStream({
        start: position,
        end: position + packedSize - 1,
        autoClose: false,
        highWaterMark: blockSize,
      });
      // Whoever reads the blocks learns of a failure.
      return pipeline(packed, createInflateRaw({ chunkSize: blockSize }), () => {}) as AsyncIterable<Buffer>;
    }
    // For a short file, a stream would take several times as long.
    const options = { chunkSize: Math.max(64, size), maxOutputLength: Math.max(1, size) };
    return [inflateRawSync(this.#readBlock(position, packedSize), options)];
  }

  *#readBlocks(position: number, length: number): Generator<Buffer> {
    for (let start = 0; start < length; start += blockSize) {
      yield this.#readBlock(position + start, Math.min(blockSize, length - start));
    }
  }

  #readBlock(position: number, length: number): Buffer {
    const block = Buffer.allocUnsafe(length);
    if (readSync(this.#archive.fd, block, 0, length, position) < length)
      throw new Error("The archive is not complete.");
    return block;
  }
}

async function readDirectory(archive: FileHandle): Promise<Buffer> {
  const { size } = await archive.stat();
  const tailLength = Math.min(size, endLength + maxCommentLength);
  const tail = await read(archive, size - tailLength, tailLength);
  const end = tail.lastIndexOf("PK\u0005\u0006", tail.length - endLength, "latin1");
  if (end < 0 || tail.length < endLength) throw new Error("This is not a zip archive.");
  let length = tail.readUInt32LE(end + 12);
  let position = tail.readUInt32LE(end + 16);
  const locator = end - 20;
  if (locator >= 0 && tail.toString("latin1", locator, locator + 4) === "PK\u0006\u0007") {
    const hugeEnd = await read(archive, Number(tail.readBigUInt64LE(locator + 8)), 56);
    length = Number(hugeEnd.readBigUInt64LE(40));
    position = Number(hugeEnd.readBigUInt64LE(48));
  }
  if (length > maxDirectoryLength) throw new Error("The archive has too many files.");
  return await read(archive, position, length);
}

async function read(archive: FileHandle, position: number, length: number): Promise<Buffer> {
  const { buffer, bytesRead } = await archive.read(Buffer.alloc(length), 0, length, position);
  if (bytesRead < length) throw new Error("The archive is not complete.");
  return buffer;
}

function parseDirectory(directory: Buffer): ZipItem[] {
  const items: ZipItem[] = [];
  for (let at = 0; at + 46 <= directory.length && directory.readUInt32LE(at) === 0x02_01_4b_50;) {
    const nameEnd = at + 46 + directory.readUInt16LE(at + 28);
    const extraEnd = nameEnd + directory.readUInt16LE(at + 30);
    items.push(parseItem(directory.subarray(at, nameEnd), directory.subarray(nameEnd, extraEnd)));
    at = extraEnd + directory.readUInt16LE(at + 32);
  }
  // Some programs on Windows use the separator of their system, whatever system they say they are on. Only the names of
  // folders may then end in a slash.
  if (!items.some(({ name }) => /\/./.test(name))) {
    for (const item of items) item.name = item.name.replaceAll("\\", "/");
  }
  return items;
}

function parseItem(record: Buffer, extra: Buffer): ZipItem {
  const extraFields = parseExtra(extra);
  // Numbers that are too large for their field are among the extra ones, in this order.
  const hugeNumbers = extraFields.get(1) ?? Buffer.alloc(0);
  let hugeAt = 0;
  const [size, packedSize, position] = [24, 20, 42].map((field) => {
    const value = record.readUInt32LE(field);
    if (value !== max32 || hugeAt + 8 > hugeNumbers.length) return value;
    hugeAt += 8;
    return Number(hugeNumbers.readBigUInt64LE(hugeAt - 8));
  }) as [number, number, number];
  const system = record.readUInt8(5);
  return {
    name: readName(record.subarray(46), extraFields.get(0x70_75), system),
    mode: system === 3 ? record.readUInt16LE(40) : 0,
    modified: parseTime(record.readUInt16LE(12), record.readUInt16LE(14)),
    flags: record.readUInt16LE(8),
    method: record.readUInt16LE(10),
    crc: record.readUInt32LE(16),
    packedSize,
    size,
    position,
  };
}

function parseExtra(extra: Buffer): Map<number, Buffer> {
  const fields = new Map<number, Buffer>();
  for (let at = 0; at + 4 <= extra.length;) {
    const end = at + 4 + extra.readUInt16LE(at + 2);
    fields.set(extra.readUInt16LE(at), extra.subarray(at + 4, end));
    at = end;
  }
  return fields;
}

/** Many programs write UTF-8 without saying so. `unicodeName` has five bytes in front of the name. */
function readName(bytes: Buffer, unicodeName: Buffer | undefined, system: number): string {
  if (unicodeName) return unicodeName.toString("utf8", 5);
  if (isUtf8(bytes)) return bytes.toString();
  return system === 0 ? readOldName(bytes) : bytes.toString("latin1");
}

/** What the bytes from 128 on stand for in archives from DOS and Windows. */
const oldLetters =
  "ÇüéâäàåçêëèïîìÄÅÉæÆôöòûùÿÖÜ¢£¥₧ƒáíóúñÑªº¿⌐¬½¼¡«»░▒▓│┤╡╢╖╕╣║╗╝╜╛┐└┴┬├─┼╞╟╚╔╩╦╠═╬╧╨╤╥╙╘╒╓╫╪┘┌█▄▌▐▀αßΓπΣσµτΦΘΩδ∞φε∩≡±≥≤⌠⌡÷≈°∙·√ⁿ²■\u00A0";

const readOldName = (bytes: Buffer): string =>
  Array.from(bytes, (byte) => (byte < 128 ? String.fromCharCode(byte) : oldLetters[byte - 128])).join("");

function parseTime(time: number, day: number): Date {
  const [year, month, date] = [(day >> 9) + 1980, ((day >> 5) & 15) - 1, day & 31];
  return new Date(year, month, date, time >> 11, (time >> 5) & 63, (time & 31) * 2);
}
