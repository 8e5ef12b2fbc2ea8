export interface BackupBuddyData {
  blogname: string;
  siteurl: string;
  abspath: string;
}

/** Reads the settings of a site from the `.dat` file of its backup: one line for PHP, then the values in Base64. */
export function readBackupBuddyData(text: string): BackupBuddyData {
  const data = new PhpReader(Buffer.from(text.slice(text.indexOf("\n") + 1), "base64")).read();
  const { blogname, siteurl, abspath } = Object(data) as Partial<BackupBuddyData>;
  if (typeof blogname !== "string" || typeof siteurl !== "string") {
    throw new Error("The archive's description of its site is damaged.");
  }
  return { blogname, siteurl, abspath: String(abspath ?? "") };
}

/** Reads what PHP's `serialize` has written, apart from objects. */
class PhpReader {
  readonly #bytes: Buffer;
  #position = 0;

  constructor(bytes: Buffer) {
    this.#bytes = bytes;
  }

  read(): unknown {
    const type = this.#readTo(/[:;]/);
    switch (type) {
      case "N":
        return null;
      case "b":
        return this.#readTo(/;/) === "1";
      case "i":
      case "d":
        return Number(this.#readTo(/;/));
      case "s":
        return this.#readText();
      case "a":
        return this.#readArray();
      default:
        throw new Error("The archive's description of its site is damaged.");
    }
  }

  /** Its length counts bytes. */
  #readText(): string {
    const length = Number(this.#readTo(/:/));
    const start = this.#position + 1;
    this.#position = start + length + 2;
    return this.#bytes.toString("utf8", start, start + length);
  }

  #readArray(): Record<string, unknown> {
    const entries: [string, unknown][] = [];
    const length = Number(this.#readTo(/:/));
    this.#position++;
    while (entries.length < length) entries.push([String(this.read()), this.read()]);
    this.#position++;
    return Object.fromEntries(entries);
  }

  /** Leaves out the character at the end. */
  #readTo(end: RegExp): string {
    const start = this.#position;
    while (this.#position < this.#bytes.length && !end.test(String.fromCharCode(this.#bytes[this.#position]!))) {
      this.#position++;
    }
    return this.#bytes.toString("latin1", start, this.#position++);
  }
}
