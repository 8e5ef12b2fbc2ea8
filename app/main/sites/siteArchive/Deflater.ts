import { constants, createDeflateRaw } from "node:zlib";

/** Compresses one text after another, outside this thread. Each new stream would cost more than most texts take. */
export class Deflater {
  readonly #stream = createDeflateRaw({ chunkSize: 64 * 1024 });
  #output: Buffer[] = [];

  constructor() {
    this.#stream.on("data", (chunk: Buffer) => this.#output.push(chunk));
  }

  /** A text may come in several parts, which can go to different objects. Their results belong together. */
  async deflate(text: Buffer, isLast: boolean): Promise<Buffer> {
    const { promise, resolve, reject } = Promise.withResolvers<void>();
    this.#stream.once("error", reject);
    this.#stream.write(text);
    this.#stream.flush(isLast ? constants.Z_FINISH : constants.Z_SYNC_FLUSH, resolve);
    await promise;
    this.#stream.off("error", reject);
    this.#stream.reset();
    const output = Buffer.concat(this.#output);
    this.#output = [];
    return output;
  }
}
