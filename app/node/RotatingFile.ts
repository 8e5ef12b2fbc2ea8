import { appendFileSync, closeSync, fstatSync, mkdirSync, openSync, renameSync, statSync } from "node:fs";
import { dirname } from "node:path";

const fullAtBytes = 1_048_576;
const olderFiles = 9;

/**
 * A log file that is rotated when it is full. The older files have a number before the extension; 1 is the newest.
 * Writing is synchronous: it takes a few microseconds, and the last line before a crash is saved.
 */
export class RotatingFile {
  readonly #path: string;
  #descriptor: number | undefined;

  /** The path has to end in `.log`. */
  constructor(path: string) {
    this.#path = path;
  }

  append(line: string): void {
    try {
      this.#descriptor ??= this.#open();
      appendFileSync(this.#descriptor, line);
      if (fstatSync(this.#descriptor).size >= fullAtBytes) this.#startAfresh();
    } catch {
      // A full disk or a missing folder must not stop the work that is being logged.
    }
  }

  #open(): number {
    mkdirSync(dirname(this.#path), { recursive: true });
    return openSync(this.#path, "a");
  }

  #startAfresh(): void {
    closeSync(this.#descriptor!);
    this.#descriptor = undefined;
    // Workers write to this file too, and one of them may have renamed the full file already.
    if (statSync(this.#path).size >= fullAtBytes) {
      for (let age = olderFiles; age > 0; age--) this.#moveOn(age);
    }
    this.#descriptor = this.#open();
  }

  #moveOn(age: number): void {
    try {
      renameSync(this.#numbered(age - 1), this.#numbered(age));
    } catch {
      // This older file doesn't exist yet.
    }
  }

  #numbered(age: number): string {
    return age === 0 ? this.#path : this.#path.replace(/\.log$/, `${age}.log`);
  }
}
