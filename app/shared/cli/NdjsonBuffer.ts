import type { Readable } from "node:stream";

const lineFeed = 0x0a;

/** Cuts received bytes into lines. A character that arrives in two pieces stays whole, since only lines become text. */
export class NdjsonBuffer {
  #chunks: Buffer[] = [];
  /** How many chunks at the front are known to hold no end of a line. */
  #searched = 0;

  append(chunk: Buffer): void {
    this.#chunks.push(chunk);
  }

  /** The next line without its end, or undefined while none is complete. */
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
 * The lines of a connection, one at a time. While nobody asks for the next one, nothing more is read and the sender has
 * to wait. The connection stays open when nobody wants more lines.
 */
export async function* readLines(connection: Readable): AsyncGenerator<string, void> {
  const buffer = new NdjsonBuffer();
  for await (const chunk of connection.iterator({ destroyOnReturn: false }) as AsyncIterable<Buffer>) {
    buffer.append(chunk);
    for (let line = buffer.takeLine(); line !== undefined; line = buffer.takeLine()) yield line;
  }
}
