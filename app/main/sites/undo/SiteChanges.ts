import { existsSync } from "node:fs";
import { mkdir, realpath, statfs } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import { isDeepStrictEqual } from "node:util";
import { MultiSite } from "../../../shared/constants/siteRecords.ts";
import { getSafePath } from "../../../shared/helpers/getSafePath.ts";
import type { Logger } from "../../../shared/logging.ts";
import type { Site } from "../../../shared/models/Site.ts";
import type { SiteJSON } from "../../../shared/types/SiteJSON.ts";
import { describeReason } from "../../../node/describeReason.ts";
import { removeFolder } from "../../../node/files/removeFolder.ts";
import type { SitesFloor } from "../SitesFloor.ts";
import { findSite } from "../registry/findSite.ts";
import { UnfinishedWork } from "../registry/UnfinishedWork.ts";
import { OldDatabases } from "../siteDatabase/OldDatabases.ts";
import { flushSite, listDisks } from "../siteProcesses/flushSite.ts";
import { requireFolder, requireSiteFolder } from "../siteProcesses/requireSiteFolder.ts";
import { waitForStrayProcesses } from "../siteProcesses/strayProcesses/strayProcesses.ts";
import { NewContent } from "./NewContent.ts";
import { findOldFiles, keepNewWork, keepOldFiles, type OldFiles, putBackOldFiles } from "./oldFiles.ts";

type Collaborators = Pick<
  SitesFloor,
  | "desktopShell"
  | "errorHandler"
  | "orvelLogger"
  | "siteData"
  | "siteProcessManager"
  | "siteProgress"
  | "siteQueue"
  | "userData"
>;

export interface SiteChange {
  /** Of the messages that tell people when the site could not be put back, or was put back by a start. */
  title: string;
  /** Files and folders in the site's own that the task replaces or adds. They are away when it begins. */
  replaces?: string[];
  /**
   * In place of `replaces`: a folder that stays, in which the task adds, removes and exchanges files, as rsync does. It must
   * not write into old ones, apart from `.htaccess` and `wp-config.php`.
   */
  edits?: string;
  /** Whether the task changes the databases. A site that runs is stopped for a moment before the task begins. */
  database?: boolean;
  /** What becomes of the old files after a success, when the caller has its answer. Old databases are deleted. */
  oldFiles: "trash" | "delete";
}

/** All that the next start has to know. */
interface Note extends Pick<SiteChange, "title" | "oldFiles"> {
  /** Whether only the old content still has to go. PHP reads this too, and lets visitors in again. */
  isDone: boolean;
  files: OldFiles;
  /**
   * When a change of a folder that stays has begun. People may go on working there during a long pull, and would lose what
   * they have saved since with all that has to go afterwards.
   */
  editedSinceMs?: number;
  hasDatabases: boolean;
  members: Partial<SiteJSON>;
  /** The note on an earlier change of the site's domain that has not ended yet. */
  move?: unknown;
}

/**
 * Changes sites as a whole: whatever fails or ends in the middle, a site is afterwards what the change has made of it, or
 * what it was before. Until then it answers no visitors.
 */
export class SiteChanges {
  readonly #services: Collaborators;
  readonly #logger: Logger;
  /** PHP reads this record too. */
  readonly #unfinished: UnfinishedWork<Note>;
  readonly #moves: UnfinishedWork<unknown>;
  readonly #newContent: NewContent;
  /** The sites that are being changed now. */
  readonly #ongoing = new Set<string>();
  readonly #revisions = new Map<string, number>();

  constructor(services: Collaborators) {
    this.#services = services;
    this.#logger = services.orvelLogger.child({ thread: "main", class: "SiteChanges" });
    this.#unfinished = new UnfinishedWork(services, "unfinished-changes");
    this.#moves = new UnfinishedWork(services, "unfinished-moves");
    this.#newContent = new NewContent(services);
  }

  /**
   * Gives the task an empty folder in the site's own, where it can make new content whole before `run` brings that to its
   * place. What is left there is deleted, after a crash by the next start.
   */
  async prepare<Result>(site: Site, task: (folder: string) => Promise<Result>): Promise<Result> {
    return await this.#newContent.during(site, task);
  }

  /**
   * Runs the task in the site's turn. If it fails, the site is put back before the failure reaches the caller, who tells
   * people. By then nothing that the task has started may go on. A change within another one is part of that. With `edits`,
   * the task gets the path of a folder into which it can move what it replaces or deletes: what people have saved since the
   * change began is then in the trash afterwards.
   */
  async run<Result>(
    { id }: Pick<Site, "id">,
    change: SiteChange,
    task: (replacedFiles?: string) => Promise<Result>,
  ): Promise<Result> {
    const { siteData, siteProcessManager, siteProgress, siteQueue } = this.#services;
    return await siteQueue.run(id, async () => {
      if (this.#ongoing.has(id)) return await task();
      this.#ongoing.add(id);
      const status = siteProcessManager.getSiteStatus({ id });
      const work = () => this.#change(findSite(siteData, id), change, task);
      return await siteProgress
        .during(id, status, "Keeping the old content", work)
        .finally(() => this.#ongoing.delete(id));
    });
  }

  /** False if a change has failed and the site could not be put back yet. Ask this in the site's turn, or after a change. */
  isWhole({ id }: Pick<Site, "id">): boolean {
    return this.#unfinished.get(id)?.isDone !== false;
  }

  /**
   * Becomes another number with each change. For those who read a site outside of its turn: ask this in its turn, before and
   * afterwards.
   */
  getRevision({ id }: Pick<Site, "id">): number {
    return this.#revisions.get(id) ?? 0;
  }

  requireWhole(site: Pick<Site, "id" | "name">): void {
    if (this.isWhole(site)) return;
    throw new Error(
      `The site "${site.name}" still has to get back what it had before an earlier change. Orvel tries that when it starts next.`,
    );
  }

  /** Puts back what the end of an earlier run has cut short, and tells people. The sites can't start before that. */
  async recover(): Promise<void> {
    const { siteQueue } = this.#services;
    const notes = Object.entries(this.#unfinished.list());
    await Promise.all([
      this.#newContent.recover(),
      ...notes.map(([id, note]) => siteQueue.run(id, () => this.#undoLeftover(id, note))),
    ]);
  }

  async #change<Result>(
    site: Site,
    change: SiteChange,
    task: (replacedFiles?: string) => Promise<Result>,
  ): Promise<Result> {
    const { siteProcessManager, siteQueue } = this.#services;
    this.requireWhole(site);
    requireSiteFolder(site);
    // An earlier change in the same turn. Its note would be lost.
    await this.#finish(site.id);
    const note: Note = {
      title: change.title,
      oldFiles: change.oldFiles,
      isDone: false,
      files: await findFiles(site, change),
      ...(change.edits !== undefined && { editedSinceMs: Date.now() }),
      hasDatabases: change.database ?? false,
      members: readMembers(site),
      move: this.#moves.get(site.id),
    };
    const mustRun = siteProcessManager.hasRunningProcess(site);
    this.#unfinished.note(site.id, note);
    this.#revisions.set(site.id, this.getRevision(site) + 1);
    let result: Result;
    try {
      if (note.hasDatabases) await this.#keepDatabases(site, mustRun);
      await flushSite(site);
      await keepOldFiles(note.files, change.edits !== undefined);
      result = await task(change.edits === undefined ? undefined : findReplacedFiles(note.files));
      await flushSite(site);
      this.#unfinished.note(site.id, { ...note, isDone: true });
    } catch (error) {
      // What the end of the application cuts short is put back by its next start.
      if (!globalThis.quitFlags.willQuitApp) await this.#undo(site, note, mustRun);
      throw error;
    }
    // The caller may still have to write something, and would fail.
    if (await isNearlyFull(site).catch(() => true)) await this.#finish(site.id);
    else siteQueue.runAfterwards(site.id, () => this.#finish(site.id));
    return result;
  }

  /** As files: a dump would change some values, and to read it again takes many times as long. */
  async #keepDatabases(site: Site, mustRun: boolean): Promise<void> {
    const { desktopShell, siteProcessManager } = this.#services;
    if (mustRun) await siteProcessManager.stop(site, {});
    await waitForStrayProcesses();
    const databases = findOldDatabases(site);
    await databases.clearPlace(desktopShell.desktop);
    await databases.keep();
    if (mustRun) await siteProcessManager.startQuietly(site, false);
  }

  /** After a failure. Never fails itself. */
  async #undo(site: Site, note: Note, mustRun: boolean): Promise<void> {
    const { siteProcessManager, siteProgress } = this.#services;
    siteProgress.show(site.id, "Putting back the old content");
    try {
      await siteProcessManager.stop(site, { updateStatus: true });
      await this.#putBack(site, note, "delete");
    } catch (error) {
      this.#tellFailure(site, note, error);
      return;
    }
    // The start itself tells people why it fails.
    if (mustRun) await siteProcessManager.start(site).catch(() => {});
  }

  async #undoLeftover(id: string, note: Note): Promise<void> {
    const { errorHandler, siteData } = this.#services;
    // The servers of the earlier run may still write to what has to move.
    await waitForStrayProcesses();
    if (note.isDone) return await this.#finish(id);
    const site = siteData.getSite(id);
    if (!site) return this.#unfinished.forgetIfGone(id);
    try {
      requireFolder(site);
      // After an earlier attempt that has failed, people may have worked on what is in the way now.
      await this.#putBack(site, note, "trash");
      errorHandler.tell({
        title: note.title,
        error: new Error(`A change of the site "${site.name}" was cut short. The site is now as it was before.`),
      });
    } catch (error) {
      this.#tellFailure(site, note, error);
    }
  }

  /** Of a site that is stopped. May be called again when it was cut short. */
  async #putBack(site: Site, note: Note, newFiles: SiteChange["oldFiles"]): Promise<void> {
    const { siteData } = this.#services;
    await putBackOldFiles(note.files);
    if (note.hasDatabases) await findOldDatabases(site).putBack();
    // First, since on a full disk nothing else could be written.
    await this.#removeRest(site, note, newFiles);
    if (!isDeepStrictEqual(readMembers(findSite(siteData, site.id)), note.members)) {
      siteData.updateSite(site.id, note.members);
    }
    // Otherwise the site's next start would go on with a move that the change has begun.
    if (note.move) this.#moves.note(site.id, note.move);
    else this.#moves.forget(site.id);
    await flushSite(site);
    this.#unfinished.forget(site.id);
  }

  /** After a success: the old content goes. What fails here, or comes too late, is for the next start to do. */
  async #finish(id: string): Promise<void> {
    const note = this.#unfinished.get(id);
    if (!note?.isDone || globalThis.quitFlags.willQuitApp) return;
    try {
      const site = this.#services.siteData.getSite(id);
      if (!site) return this.#unfinished.forgetIfGone(id);
      // After a power failure, a start that does not know of the success would put back what is half deleted by then.
      await flushSite(site);
      await this.#removeRest(site, note, note.oldFiles);
      this.#unfinished.forget(id);
    } catch (error) {
      this.#logger.warn("The old content of a site has not gone yet.", { error });
    }
  }

  /** Removes the content that had to make room: the old one, or after a failure the new one. Never fails. */
  async #removeRest(site: Site, note: Note, way: SiteChange["oldFiles"]): Promise<void> {
    const { desktopShell, errorHandler } = this.#services;
    const { editedSinceMs, files, hasDatabases } = note;
    const tellLeft = (path: string, error: unknown) =>
      errorHandler.tell({
        title: "Uh-oh! Unable to remove files.",
        text: `Files that the site "${site.name}" no longer needs are still in ${path}.\n\n${describeReason(error)}`,
        error,
      });
    const { folder } = files;
    if (editedSinceMs !== undefined) {
      await keepNewWork(way === "trash" ? findReplacedFiles(files) : folder, editedSinceMs).catch((error: unknown) =>
        this.#logger.warn("More than what people have saved during a change goes to the trash.", { error }),
      );
    }
    if (existsSync(folder)) {
      const mayHoldWork = way === "trash" || editedSinceMs !== undefined;
      const removal = mayHoldWork ? desktopShell.desktop.trashItem(folder) : removeFolder(folder);
      await removal.catch((error: unknown) => tellLeft(folder, error));
    }
    if (hasDatabases) {
      const databases = findOldDatabases(site);
      await databases.remove().catch((error: unknown) => tellLeft(databases.copy, error));
    }
  }

  #tellFailure(site: Site, { title, files, hasDatabases }: Note, error: unknown): void {
    const places = [files.folder, ...(hasDatabases ? [findOldDatabases(site).copy] : [])];
    const keptPlaces = places.filter((path) => existsSync(path)).join("\n");
    const text = [
      `The site "${site.name}" could not be put back to what it was: ${describeReason(error)}`,
      "Orvel tries again when it starts next.",
      ...(keptPlaces ? [`Until then, what the site had before is kept in:\n\n${keptPlaces}`] : []),
    ].join("\n\n");
    this.#services.errorHandler.tell({ title, text, error });
  }
}

/** Finds out which files have to come back if the change fails. */
async function findFiles(site: Site, { replaces = [], edits }: SiteChange): Promise<OldFiles> {
  if (edits === undefined) return findOldFiles(getSafePath(site.longPath), replaces.map(getSafePath));
  await mkdir(edits, { recursive: true });
  // People may have moved it elsewhere and left a link.
  const folder = await realpath(edits);
  return findOldFiles(dirname(folder), [folder], basename(site.longPath));
}

/** People find it in the trash by its name. */
const findReplacedFiles = ({ folder }: OldFiles) => join(folder, "saved meanwhile");

/** Another name than that of an exchange of servers, so that neither takes the copy of the other. */
const findOldDatabases = (site: Site) => new OldDatabases(site, "before-change");

/** What the record of a site tells of its content. No member is missing, because an update keeps those that it lacks. */
function readMembers(site: Site): Partial<SiteJSON> {
  return {
    multiSite: site.multiSite ?? MultiSite.No,
    multiSiteDomains: site.multiSiteDomains ?? [],
    oneClickAdminID: site.oneClickAdminID ?? null,
    oneClickAdminDisplayName: site.oneClickAdminDisplayName ?? null,
    // Where its content comes from, and where people push it by default.
    hostConnections: site.hostConnections ?? null,
  };
}

async function isNearlyFull(site: Site): Promise<boolean> {
  const disks = await Promise.all(listDisks(site).map((path) => statfs(path)));
  return disks.some(({ bavail, bsize }) => bavail * bsize < 50_000_000);
}
