import { isUtf8 } from "node:buffer";

export type ByteFrameType = "stdin" | "stdout" | "stderr";

/** A piece of a program's input or output. */
export interface ByteFrame {
  type: ByteFrameType;
  data: string;
  /** The bytes, if they are not valid text. `data` is empty then. */
  base64?: string;
}

/** Converts the bytes of a stream to frames without losing any. Text stays readable, so that any script can use it. */
export class ByteFrames {
  readonly #type: ByteFrameType;
  /** The first bytes of a character whose other bytes have not arrived yet. */
  #held: Buffer = Buffer.alloc(0);

  constructor(type: ByteFrameType) {
    this.#type = type;
  }

  /** Returns a line to send, or an empty text if there is nothing to send yet. */
  encode(chunk: Buffer): string {
    const bytes = this.#held.length > 0 ? Buffer.concat([this.#held, chunk]) : chunk;
    const end = bytes.length - countBytesOfOpenCharacter(bytes);
    this.#held = bytes.subarray(end);
    return this.#toLine(bytes.subarray(0, end));
  }

  /** Returns a line with the bytes that were held back. */
  end(): string {
    return this.#toLine(this.#held);
  }

  #toLine(bytes: Buffer): string {
    if (bytes.length === 0) return "";
    const type = this.#type;
    const frame: ByteFrame = isUtf8(bytes)
      ? { type, data: bytes.toString() }
      : { type, data: "", base64: bytes.toString("base64") };
    return `${JSON.stringify(frame)}\n`;
  }
}

export function readBytes({ data, base64 }: Pick<ByteFrame, "data" | "base64">): Buffer {
  return base64 === undefined ? Buffer.from(data) : Buffer.from(base64, "base64");
}

function countBytesOfOpenCharacter(bytes: Buffer): number {
  for (let count = 1; count <= 3; count++) {
    const byte = bytes.at(-count) ?? 0;
    const isContinuation = byte >> 6 === 0b10;
    if (isContinuation) continue;
    const characterLength = byte >= 0xf0 ? 4 : byte >= 0xe0 ? 3 : byte >= 0xc0 ? 2 : 1;
    return characterLength > count ? count : 0;
  }
  return 0;
}
