import { constants } from "node:fs";

/** One file, folder or link in a zip archive. */
export interface ZipEntry {
  /** With forward slashes. The name of a folder ends in one. */
  name: string;
  mode: number;
  modified: Date;
  isDeflated: boolean;
  /** Gives the sizes 64 bits. Has to be known before the content is. */
  isHuge: boolean;
  crc: number;
  size: number;
  compressedSize: number;
  /** Where it begins in the archive. Missing until then. */
  position?: number;
}

const max16 = 0xff_ff;
const max32 = 0xff_ff_ff_ff;

/** Stands before the content of an entry. */
export function formatLocalHeader(entry: ZipEntry): Buffer {
  const extra = entry.isHuge ? formatHugeNumbers(entry.size, entry.compressedSize) : Buffer.alloc(0);
  return Buffer.concat([uint32(0x04_03_4b_50), formatCommonFields(entry, extra), Buffer.from(entry.name), extra]);
}

/** The list of all entries at the end of the archive. `position` is where the list begins. */
export function* formatDirectory(entries: ZipEntry[], position: number): Generator<Buffer> {
  let size = 0;
  for (const entry of entries) {
    const record = formatDirectoryRecord(entry);
    size += record.length;
    yield record;
  }
  const count = entries.length;
  if (count >= max16 || size >= max32 || position >= max32) {
    yield Buffer.concat([
      uint32(0x06_06_4b_50),
      uint64(44),
      uint16(madeBy, 45),
      uint32(0, 0),
      uint64(count, count, size, position),
      uint32(0x07_06_4b_50, 0),
      uint64(position + size),
      uint32(1),
    ]);
  }
  const shortCount = Math.min(count, max16);
  yield Buffer.concat([
    uint32(0x06_05_4b_50),
    uint16(0, 0, shortCount, shortCount),
    uint32(Math.min(size, max32), Math.min(position, max32)),
    uint16(0),
  ]);
}

/** Unix, so that programs apply the permissions, and version 4.5 of the format. */
const madeBy = (3 << 8) | 45;

function formatDirectoryRecord(entry: ZipEntry): Buffer {
  const { name, mode, size, compressedSize, position = 0 } = entry;
  const isHuge = entry.isHuge || position >= max32;
  const extra = isHuge ? formatHugeNumbers(size, compressedSize, position) : Buffer.alloc(0);
  const isFolder = (mode & constants.S_IFMT) === constants.S_IFDIR;
  return Buffer.concat([
    uint32(0x02_01_4b_50),
    uint16(madeBy),
    formatCommonFields({ ...entry, isHuge }, extra),
    uint16(0, 0, 0),
    // Windows has its own flag for folders.
    uint16(isFolder ? 0x10 : 0, mode),
    uint32(isHuge ? max32 : position),
    Buffer.from(name),
    extra,
  ]);
}

function formatCommonFields(entry: ZipEntry, extra: Buffer): Buffer {
  const { name, modified, isDeflated, isHuge, crc, size, compressedSize } = entry;
  const namesAreUtf8 = 0x08_00;
  return Buffer.concat([
    uint16(isHuge ? 45 : 20, namesAreUtf8, isDeflated ? 8 : 0, ...formatTime(modified)),
    uint32(crc, isHuge ? max32 : compressedSize, isHuge ? max32 : size),
    uint16(Buffer.byteLength(name), extra.length),
  ]);
}

function formatHugeNumbers(...numbers: number[]): Buffer {
  return Buffer.concat([uint16(1, numbers.length * 8), uint64(...numbers)]);
}

/** In local time, with a precision of two seconds. The format begins with the year 1980. */
function formatTime(date: Date): [time: number, day: number] {
  if (date.getFullYear() < 1980) return [0, (1 << 5) | 1];
  const time = (date.getHours() << 11) | (date.getMinutes() << 5) | (date.getSeconds() >> 1);
  return [time, ((date.getFullYear() - 1980) << 9) | ((date.getMonth() + 1) << 5) | date.getDate()];
}

const uint16 = (...values: number[]) => new Uint8Array(Uint16Array.from(values).buffer);
const uint32 = (...values: number[]) => new Uint8Array(Uint32Array.from(values).buffer);
const uint64 = (...values: number[]) => new Uint8Array(BigUint64Array.from(values, BigInt).buffer);
