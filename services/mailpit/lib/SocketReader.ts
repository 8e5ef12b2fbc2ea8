import type { Socket } from "node:net";

/** Reads what comes in on a socket piece by piece. */
export class SocketReader {
  readonly #chunks: AsyncIterator<Buffer>;
  #rest: Buffer = Buffer.alloc(0);

  constructor(socket: Socket) {
    this.#chunks = socket[Symbol.asyncIterator]() as AsyncIterator<Buffer>;
  }

  /**
   * All up to the ending, which is left out. Null when that is more than the limit, of which no more is kept in memory.
   * Undefined when the other side has hung up.
   */
  async readUntil(ending: string, maxBytes: number): Promise<Buffer | null | undefined> {
    const parts: Buffer[] = [];
    let size = 0;
    const add = (part: Buffer) => {
      size += part.length;
      if (size <= maxBytes) parts.push(part);
    };
    for (;;) {
      const end = this.#rest.indexOf(ending);
      if (end >= 0) {
        add(this.#rest.subarray(0, end));
        this.#rest = this.#rest.subarray(end + ending.length);
        return size > maxBytes ? null : Buffer.concat(parts);
      }
      // The ending may have come in part.
      const certain = Math.max(0, this.#rest.length - ending.length + 1);
      add(this.#rest.subarray(0, certain));
      const { value, done } = await this.#chunks.next();
      if (done) return undefined;
      this.#rest = Buffer.concat([this.#rest.subarray(certain), value]);
    }
  }

  /** What is read next begins with this text. */
  putBack(text: string): void {
    this.#rest = Buffer.concat([Buffer.from(text), this.#rest]);
  }
}
