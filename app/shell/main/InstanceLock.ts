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
// Systems cut the paths of sockets off at 104 to 108 bytes.
const MAX_SOCKET_PATH_BYTES = 100;
const SQLITE_BUSY = 5;

/**
 * Lets one process at a time have a user-data folder. Others hand a text over to the one that has it.
 *
 * The lock is that of an empty database: the operating system gives it to one process and takes it back when that
 * process ends, however it ends.
 */
export class InstanceLock {
  readonly #lockPath: string;
  /** Says where the holder listens. */
  readonly #placePath: string;
  readonly #onText: (text: string) => void;
  #database: DatabaseSync | null = null;

  constructor(folder: string, onText: (text: string) => void) {
    this.#lockPath = join(folder, "instance.lock");
    this.#placePath = join(folder, "instance.socket-path");
    this.#onText = onText;
  }

  /** Without the lock, `text` has been handed to its holder. `patienceMs` is for a holder that is about to end. */
  take(text: string, patienceMs = 0): boolean {
    mkdirSync(dirname(this.#lockPath), { recursive: true, mode: 0o700 });
    const deadline = Date.now() + WAIT_FOR_HOLDER_MS;
    do {
      if (this.#lock(patienceMs)) {
        this.#listen();
        return true;
      }
      // A holder that has only just begun, or ends right now, doesn't listen.
      if (this.#handOver(text)) return false;
      sleep(RETRY_MS);
    } while (Date.now() < deadline);
    return false;
  }

  #lock(timeout: number): boolean {
    if (this.#database) return true;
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

  /** A place that no other user can take. */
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
      // The system has cleaned up before.
    }
  }

  #receive(socket: Socket): void {
    let text = "";
    socket.setEncoding("utf8");
    socket.on("data", (part: string) => {
      text += part;
      if (text.length > MAX_MESSAGE_LENGTH) socket.destroy();
    });
    socket.on("end", () => this.#onText(text));
    socket.on("error", () => undefined);
  }

  /** A thread sends, so that this one can wait: the caller ends the process next. */
  #handOver(text: string): boolean {
    const place = this.#readPlace();
    if (!place) return false;
    const outcome = new Int32Array(new SharedArrayBuffer(4));
    new Worker(new URL("./handOver.ts", import.meta.url), { workerData: { place, text, outcome } }).unref();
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
