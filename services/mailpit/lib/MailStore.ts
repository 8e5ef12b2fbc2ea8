import { EventEmitter } from "node:events";
import { mkdir, readdir, readFile, rm, writeFile } from "node:fs/promises";
import { basename, join } from "node:path";
import type { Envelope } from "./createMailReceiver.ts";
import { describeMail, type MailSummary } from "./parseMail.ts";

const maxMails = 500;

/** Stores each mail unchanged, with its summary in a second file. Emits `change` when mails were added or removed. */
export class MailStore extends EventEmitter<{ change: [] }> {
  readonly #folder: string;
  /** By id, the oldest first. */
  readonly #summaries = new Map<string, MailSummary>();
  #received = 0;

  private constructor(folder: string) {
    super();
    // Every open page adds a listener.
    this.setMaxListeners(0);
    this.#folder = folder;
  }

  static async open(folder: string): Promise<MailStore> {
    const store = new MailStore(folder);
    await mkdir(folder, { recursive: true, mode: 0o700 });
    const mails = (await readdir(folder)).filter((name) => name.endsWith(".eml")).sort();
    for (const name of mails) await store.#load(basename(name, ".eml"));
    return store;
  }

  /** The newest first. */
  list(): MailSummary[] {
    return [...this.#summaries.values()].reverse();
  }

  get(id: string): MailSummary | undefined {
    return this.#summaries.get(id);
  }

  async add(raw: Buffer, envelope: Envelope): Promise<void> {
    // Sorting the file names puts the mails in order.
    const id = `${Date.now()}-${String(this.#received++).padStart(6, "0")}`;
    const summary = await describeMail(id, raw, envelope);
    await writeFile(this.#path(id, "eml"), raw);
    await writeFile(this.#path(id, "json"), JSON.stringify(summary));
    this.#summaries.set(id, summary);
    await this.remove([...this.#summaries.keys()].slice(0, -maxMails));
  }

  /** Returns undefined if there is no such mail. */
  async read(id: string): Promise<Buffer | undefined> {
    return this.#summaries.has(id) ? await readFile(this.#path(id, "eml")) : undefined;
  }

  async remove(ids = [...this.#summaries.keys()]): Promise<void> {
    for (const id of ids) {
      if (!this.#summaries.delete(id)) continue;
      await Promise.all(["eml", "json"].map((ending) => rm(this.#path(id, ending), { force: true })));
    }
    this.emit("change");
  }

  async #load(id: string): Promise<void> {
    try {
      this.#summaries.set(id, JSON.parse(await readFile(this.#path(id, "json"), "utf8")) as MailSummary);
    } catch {
      // The program was ended while it wrote this mail. The sender knows that it wasn't accepted.
      await rm(this.#path(id, "eml"), { force: true });
    }
  }

  #path(id: string, ending: string): string {
    return join(this.#folder, `${id}.${ending}`);
  }
}
