import type { Socket } from "node:net";

/** Reads from a socket up to a given text. */
export class SocketReader {
  readonly #chunks: AsyncIterator<Buffer>;
  #rest: Buffer = Buffer.alloc(0);

  constructor(socket: Socket) {
    this.#chunks = socket[Symbol.asyncIterator]() as AsyncIterator<Buffer>;
  }

  /**
   * Returns everything before `ending`. Returns null if that is longer than the limit; the excess isn't kept in memory.
   * Returns undefined if the other side has hung up.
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
      // The data may end with the first part of `ending`.
      const certain = Math.max(0, this.#rest.length - ending.length + 1);
      add(this.#rest.subarray(0, certain));
      const { value, done } = await this.#chunks.next();
      if (done) return undefined;
      this.#rest = Buffer.concat([this.#rest.subarray(certain), value]);
    }
  }

  /** Makes the next read begin with this text. */
  putBack(text: string): void {
    this.#rest = Buffer.concat([Buffer.from(text), this.#rest]);
  }
}
