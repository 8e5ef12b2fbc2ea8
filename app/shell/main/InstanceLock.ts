import { chmodSync, mkdirSync, mkdtempSync, readFileSync, renameSync, rmdirSync, rmSync, writeFileSync } from "node:fs";
import { createServer, type Socket } from "node:net";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { DatabaseSync } from "node:sqlite";
import { hasCode } from "../../shared/helpers/hasCode.ts";
import { Worker } from "node:worker_threads";

const WAIT_FOR_HOLDER_MS = 5000;
const RETRY_MS = 50;
const MAX_MESSAGE_LENGTH = 1_000_000;
// Operating systems limit the paths of sockets to between 104 and 108 bytes.
const MAX_SOCKET_PATH_BYTES = 100;
const SQLITE_BUSY = 5;

/**
 * Makes sure that only one process at a time uses a user-data folder. Other processes send their text to that one.
 *
 * The lock is an exclusive lock on an empty database. The operating system releases it when the process ends, however
 * it ends.
 */
export class InstanceLock {
  readonly #lockPath: string;
  /** This file contains the path of the holder's socket. */
  readonly #placePath: string;
  #onText: ((text: string) => void) | null = null;
  /** What others have sent before anyone listened. */
  readonly #unheard: string[] = [];
  #database: DatabaseSync | null = null;

  constructor(folder: string) {
    this.#lockPath = join(folder, "instance.lock");
    this.#placePath = join(folder, "instance.socket-path");
  }

  onText(listener: (text: string) => void): void {
    this.#onText = listener;
    for (const text of this.#unheard.splice(0)) listener(text);
  }

  /** If another process keeps the lock for longer than `patienceMs`, sends it `text` and returns false. */
  take(text: string, patienceMs = 0): boolean {
    if (this.#database) return true;
    mkdirSync(dirname(this.#lockPath), { recursive: true, mode: 0o700 });
    const deadline = Date.now() + WAIT_FOR_HOLDER_MS;
    do {
      if (this.#lock(patienceMs)) {
        this.#listen();
        return true;
      }
      // A holder that has only just started, or is about to end, doesn't listen.
      if (this.#handOver(text)) return false;
      sleep(RETRY_MS);
    } while (Date.now() < deadline);
    return false;
  }

  #lock(timeout: number): boolean {
    const database = new DatabaseSync(this.#lockPath, { timeout });
    try {
      database.exec("PRAGMA journal_mode = MEMORY; BEGIN EXCLUSIVE");
    } catch (error) {
      database.close();
      if (error instanceof Error && "errcode" in error && error.errcode === SQLITE_BUSY) return false;
      throw error;
    }
    this.#database = database;
    return true;
  }

  #listen(): void {
    this.#removeSocket();
    const place = this.#choosePlace();
    const server = createServer((socket) => this.#receive(socket));
    server.listen(place);
    if (process.platform !== "win32") chmodSync(place, 0o600);
    writeFileSync(`${this.#placePath}.tmp`, place, { mode: 0o600 });
    renameSync(`${this.#placePath}.tmp`, this.#placePath);
    server.unref();
    process.once("exit", () => this.#removeSocket());
  }

  /** Returns a path that no other user can occupy. */
  #choosePlace(): string {
    if (process.platform === "win32") return `\\\\.\\pipe\\${crypto.randomUUID()}`;
    const place = join(dirname(this.#lockPath), "instance.socket");
    if (Buffer.byteLength(place) <= MAX_SOCKET_PATH_BYTES) return place;
    return join(mkdtempSync(join(tmpdir(), "instance-")), "socket");
  }

  #removeSocket(): void {
    const place = this.#readPlace();
    if (!place || process.platform === "win32") return;
    rmSync(place, { force: true });
    if (dirname(place) === dirname(this.#lockPath)) return;
    try {
      rmdirSync(dirname(place));
    } catch {
      // The system may have removed the folder already.
    }
  }

  #receive(socket: Socket): void {
    let text = "";
    socket.setEncoding("utf8");
    socket.on("data", (part: string) => {
      text += part;
      if (text.length > MAX_MESSAGE_LENGTH) socket.destroy();
    });
    socket.on("end", () => (this.#onText ? this.#onText(text) : this.#unheard.push(text)));
    socket.on("error", () => undefined);
  }

  /** Sends from a worker thread, so that this thread can block until it is done: the caller exits right afterwards. */
  #handOver(text: string): boolean {
    const place = this.#readPlace();
    if (!place) return false;
    const outcome = new Int32Array(new SharedArrayBuffer(4));
    new Worker(new URL("handOver.ts", import.meta.url), { workerData: { place, text, outcome } }).unref();
    Atomics.wait(outcome, 0, 0, WAIT_FOR_HOLDER_MS);
    return outcome[0] === 1;
  }

  #readPlace(): string | null {
    try {
      return readFileSync(this.#placePath, "utf8");
    } catch (error) {
      if (!hasCode(error, "ENOENT")) throw error;
      return null;
    }
  }
}

function sleep(durationMs: number): void {
  Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, durationMs);
}
