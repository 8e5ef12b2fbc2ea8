import type { Readable } from "node:stream";

const lineFeed = 0x0a;

/** Splits received bytes into lines. Decodes only whole lines, so characters split between chunks stay intact. */
export class NdjsonBuffer {
  #chunks: Buffer[] = [];
  /** The number of chunks at the front that are known to contain no line end. */
  #searched = 0;

  append(chunk: Buffer): void {
    this.#chunks.push(chunk);
  }

  /** Returns the next line without its line end, or undefined if none is complete. */
  takeLine(): string | undefined {
    for (; this.#searched < this.#chunks.length; this.#searched++) {
      const last = this.#chunks[this.#searched]!;
      const end = last.indexOf(lineFeed);
      if (end < 0) continue;
      const line = Buffer.concat([...this.#chunks.slice(0, this.#searched), last.subarray(0, end)]);
      this.#chunks = [last.subarray(end + 1), ...this.#chunks.slice(this.#searched + 1)];
      this.#searched = 0;
      return line.toString();
    }
    return undefined;
  }
}

/**
 * Reads a connection line by line. More data is read only when the caller asks for the next line, so the sender may
 * have to wait. If the caller stops reading, the connection stays open.
 */
export async function* readLines(connection: Readable): AsyncGenerator<string, void> {
  const buffer = new NdjsonBuffer();
  for await (const chunk of connection.iterator({ destroyOnReturn: false }) as AsyncIterable<Buffer>) {
    buffer.append(chunk);
    for (let line = buffer.takeLine(); line !== undefined; line = buffer.takeLine()) yield line;
  }
}
