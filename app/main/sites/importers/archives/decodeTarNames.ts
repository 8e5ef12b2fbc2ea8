import { isUtf8 } from "node:buffer";
import type * as Tar from "tar";

const blockLength = 512;
/** Far longer than any path. */
const longestRecord = 64 * 1024;

/** The header of a file, with the records in front of it that hold what it has no room for. */
interface Head {
  header: Buffer;
  records: { type: string; content: Buffer }[];
  /** Where it ends, and where the next one begins. */
  end: number;
  next: number;
}

/**
 * Old servers have names in latin1. Read as UTF-8, those of two files may become the same, so they are written anew.
 * Everything else in the archive passes as it is.
 */
export function decodeTarNames(tar: typeof Tar, requiresEnd: boolean): TransformStream<Uint8Array, Uint8Array> {
  let kept = Buffer.alloc(0);
  /** Where the next head begins, counted from the next piece. */
  let position = 0;
  return new TransformStream<Uint8Array, Uint8Array>({
    transform(piece, output) {
      const bytes = Buffer.concat([kept, piece]);
      let passed = 0;
      for (let head; (head = readHead(tar, bytes, position)); position = head.next) {
        // What is no header is content, such as that of a file whose size was too large for its header.
        if (head.next === Infinity || isUtf8(bytes.subarray(position, head.end))) continue;
        output.enqueue(bytes.subarray(passed, position));
        output.enqueue(new tar.Pax(readFields(tar, head)).encode());
        passed = head.end - blockLength;
      }
      const length = Math.min(position, bytes.length);
      output.enqueue(bytes.subarray(passed, length));
      kept = bytes.subarray(length);
      position -= length;
    },
    flush: (output) => {
      if (requiresEnd && position !== Infinity) throw new Error("its end is missing");
      output.enqueue(kept);
    },
  });
}

/** Nothing if not all of it is there yet. */
function readHead({ Header }: typeof Tar, bytes: Buffer, position: number): Head | undefined {
  const records: Head["records"] = [];
  for (let at = position; at + blockLength <= bytes.length;) {
    const { cksumValid, size = 0, typeKey } = new Header(bytes, at);
    const start = at + blockLength;
    const next = start + Math.ceil(size / blockLength) * blockLength;
    if (!["L", "K", "x"].includes(typeKey) || size > longestRecord) {
      // Behind the last file there are empty headers, and then nothing that counts.
      return { header: bytes.subarray(at, start), records, end: start, next: cksumValid ? next : Infinity };
    }
    if (next > bytes.length) return undefined;
    records.push({ type: typeKey, content: bytes.subarray(start, start + size) });
    at = next;
  }
  return undefined;
}

function readFields({ Pax }: typeof Tar, { header, records }: Head): Tar.HeaderData {
  const isNewFormat = header.toString("latin1", 257, 263) === "ustar\0";
  const folder = isNewFormat ? readText(header.subarray(345, 500)) : "";
  const linkpath = readText(header.subarray(157, 257));
  let fields: Tar.HeaderData = {
    path: (folder && `${folder}/`) + readText(header.subarray(0, 100)),
    ...(linkpath && { linkpath }),
  };
  for (const { type, content } of records) {
    if (type === "L") fields.path = readText(content);
    else if (type === "K") fields.linkpath = readText(content);
    else {
      const names = content.toString("latin1").matchAll(/^\d+ (path|linkpath)=(.*)$/gm);
      fields = Pax.parseBytes(content, fields);
      for (const [, name, value] of names)
        fields[name as "path" | "linkpath"] = readText(Buffer.from(value!, "latin1"));
    }
  }
  return fields;
}

/** Up to the first zero. */
function readText(field: Buffer): string {
  const text = field.subarray(0, field.includes(0) ? field.indexOf(0) : field.length);
  return text.toString(isUtf8(text) ? "utf8" : "latin1");
}
