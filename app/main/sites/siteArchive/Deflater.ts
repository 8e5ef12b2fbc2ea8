import { constants, createDeflateRaw } from "node:zlib";

/**
 * Compresses one text after another, outside this thread. A stream for each would cost more than most texts take. The
 * results can be joined, as parts of one long text, and need `deflateEnd` behind them.
 */
export class Deflater {
  readonly #stream = createDeflateRaw({ chunkSize: 64 * 1024, flush: constants.Z_SYNC_FLUSH });
  #output: Buffer[] = [];

  constructor() {
    this.#stream.on("data", (chunk: Buffer) => this.#output.push(chunk));
  }

  async deflate(text: Buffer): Promise<Buffer> {
    const { promise, resolve, reject } = Promise.withResolvers<void>();
    this.#stream.write(text, (error) => (error ? reject(error) : resolve()));
    await promise;
    this.#stream.reset();
    const output = Buffer.concat(this.#output);
    this.#output = [];
    return output;
  }
}

/** An empty last block. */
export const deflateEnd = Buffer.from([3, 0]);
