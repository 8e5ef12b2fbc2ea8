import { createCipheriv, createDecipheriv, randomBytes } from "node:crypto";
import type { ShellSecrets } from "../shell.ts";
import { keyFromFile, keyFromStore } from "./secretKeys.ts";

const NONCE_BYTES = 12;
const TAG_BYTES = 16;

/** The first byte of an encrypted text says where its key is kept. */
const STORE = 1;
const FILE = 2;

/** Encrypts with AES-256-GCM. The result holds the place of the key, the nonce, the tag and the cipher text. */
export class Secrets implements ShellSecrets {
  readonly #name: string;
  readonly #keyPath: string;
  /** By place; null if there is no key. */
  readonly #keys = new Map<number, Buffer | null>();

  constructor(name: string, keyPath: string) {
    this.#name = name;
    this.#keyPath = keyPath;
  }

  isAvailable(): boolean {
    return this.#findKeeper() !== null;
  }

  encrypt(text: string): Buffer {
    const keeper = this.#findKeeper();
    const key = keeper && this.#getKey(keeper);
    if (!key) throw new Error("There is no place for a key.");
    const nonce = randomBytes(NONCE_BYTES);
    const cipher = createCipheriv("aes-256-gcm", key, nonce);
    const content = Buffer.concat([cipher.update(text, "utf8"), cipher.final()]);
    return Buffer.concat([Buffer.of(keeper), nonce, cipher.getAuthTag(), content]);
  }

  decrypt(data: Buffer): string {
    const key = this.#getKey(data[0] ?? 0);
    if (!key) throw new Error("The key of this text is missing.");
    const nonce = data.subarray(1, 1 + NONCE_BYTES);
    const tag = data.subarray(1 + NONCE_BYTES, 1 + NONCE_BYTES + TAG_BYTES);
    const decipher = createDecipheriv("aes-256-gcm", key, nonce, { authTagLength: TAG_BYTES });
    decipher.setAuthTag(tag);
    return decipher.update(data.subarray(1 + NONCE_BYTES + TAG_BYTES), undefined, "utf8") + decipher.final("utf8");
  }

  #findKeeper(): number | null {
    return [STORE, FILE].find((keeper) => this.#getKey(keeper)) ?? null;
  }

  #getKey(keeper: number): Buffer | null {
    const known = this.#keys.get(keeper);
    if (known !== undefined) return known;
    const key = keeper === STORE ? keyFromStore(this.#name) : keeper === FILE ? keyFromFile(this.#keyPath) : null;
    this.#keys.set(keeper, key);
    return key;
  }
}
