import { existsSync } from "node:fs";
import { dirname, join } from "node:path";
import { processContext } from "../../../shared/processContext.ts";
import type { PlatformFloor } from "../../platform/PlatformFloor.ts";
import type { SitesFloor } from "../SitesFloor.ts";

/**
 * Notes on work that the end of the application may cut short, by the sites' ids, so that the next start can end or undo it.
 * Each kind of work has a record of its own.
 */
export class UnfinishedWork<Note> {
  readonly #userData: PlatformFloor["userData"];
  readonly #recordName: `unfinished-${string}`;

  constructor({ userData }: Pick<PlatformFloor, "userData">, recordName: `unfinished-${string}`) {
    this.#userData = userData;
    this.#recordName = recordName;
  }

  list(): Record<string, Note> {
    return this.#userData.get<Record<string, Note>>(this.#recordName, {});
  }

  get(siteId: string): Note | undefined {
    return this.list()[siteId];
  }

  /** To be called before the work changes anything. Throws if the note can't be stored, for example on a full disk. */
  note(siteId: string, note: Note): void {
    this.#userData.set(this.#recordName, { ...this.list(), [siteId]: note });
  }

  forget(siteId: string): void {
    const { [siteId]: known, ...others } = this.list();
    if (known === undefined) return;
    if (Object.keys(others).length > 0) this.#userData.set(this.#recordName, others);
    else this.#userData.remove(this.#recordName);
  }

  /**
   * For a site that can't be found. People may get a damaged list of sites back, or connect its drive again, and then the site
   * still needs its note. So this goes only when nothing else of the site is left.
   */
  forgetIfGone(siteId: string): void {
    if (!existsSync(join(processContext.shellPaths!.userDataPath, "run", siteId))) this.forget(siteId);
  }

  /** Removes what an earlier run has left at the noted paths, in the sites' turns. What can't go now does at a later start. */
  async settle(
    this: UnfinishedWork<string>,
    { siteQueue }: Pick<SitesFloor, "siteQueue">,
    remove: (path: string) => Promise<unknown>,
  ): Promise<void> {
    const settleOne = async (siteId: string, path: string) => {
      if (!existsSync(dirname(path))) return this.forgetIfGone(siteId);
      await remove(path);
      this.forget(siteId);
    };
    await Promise.all(
      Object.entries(this.list()).map(([siteId, path]) => siteQueue.run(siteId, () => settleOne(siteId, path))),
    );
  }

  /** The note stays only if the application is ending: any other failure is for the caller to put right. */
  async during<Result>(siteId: string, note: Note, work: () => Promise<Result>): Promise<Result> {
    this.note(siteId, note);
    let isDone = false;
    try {
      const result = await work();
      isDone = true;
      return result;
    } finally {
      if (isDone || !globalThis.quitFlags.willQuitApp) this.forget(siteId);
    }
  }
}
