import type { AccountsFloor } from "../../../accounts/AccountsFloor.ts";
import { UnfinishedWork } from "../../../sites/registry/UnfinishedWork.ts";
import type { SitesFloor } from "../../../sites/SitesFloor.ts";
import type { Outcome } from "./databaseCommands.ts";
import { emptyCaches } from "./emptyCaches.ts";
import { type InstallDatabase, ReplacementError } from "./InstallDatabase.ts";

type Services = Pick<AccountsFloor & SitesFloor, "capi" | "errorHandler" | "siteData" | "userData">;

interface Target {
  siteId: string;
  installId: string;
  installName: string;
}

interface State extends Target {
  hasNewFiles: boolean;
  /** Unknown until somebody hears how its replacement has ended. */
  database: Outcome | "unknown";
  /** Of the latest replacement of the database for which there may be a dump. */
  replacementId?: string | undefined;
  /** Whether a start has told people that nobody knows. */
  isTold?: boolean;
}

/** Knows what a push has done to its environment, also after the application has ended in the middle of it. */
export class PushRecord {
  readonly #services: Services;
  /** By the names of the environments: what one site has left there doesn't end with its push to another one. */
  readonly #notes: UnfinishedWork<State>;
  #state: State;

  constructor(services: Services, target: Target) {
    this.#services = services;
    this.#notes = createNotes(services);
    this.#state = { hasNewFiles: false, database: "unchanged", ...target };
  }

  /** Of pushes that the end of the application has cut short, and of those whose end nobody knows. */
  static listUnfinished(services: Services): PushRecord[] {
    return Object.values(createNotes(services).list()).map((state) => new PushRecord(services, state));
  }

  get installName(): string {
    return this.#state.installName;
  }

  /** Notes what the push does until it ends. */
  async during(hasNewFiles: boolean, push: () => Promise<void>): Promise<void> {
    // What nobody knows of an earlier push stays unknown until this one comes to the database.
    const { database, replacementId } = this.#notes.get(this.installName) ?? this.#state;
    this.note({ hasNewFiles, database, replacementId });
    try {
      await push();
    } catch (error) {
      if (error instanceof ReplacementError) this.#state.database = error.outcome;
      throw error;
    } finally {
      if (!globalThis.quitFlags.willQuitApp && this.#state.database !== "unknown") this.#notes.forget(this.installName);
    }
  }

  /** To be called before each step that a crash could cut short. On a full disk this throws, and the step isn't taken. */
  note(change: Partial<State>): void {
    const state = { ...this.#state, ...change };
    this.#notes.note(this.installName, state);
    this.#state = state;
  }

  /** The database is replaced. The note stays, since the caches still have to be emptied. */
  endReplacement(): void {
    this.#state.database = "pushed";
  }

  /** Finds out how a push has ended that the application has left, and tells people. */
  async settle(openDatabase: (replacementId: string) => InstallDatabase): Promise<void> {
    const { capi, errorHandler, siteData } = this.#services;
    const { installId, installName, isTold, replacementId, siteId } = this.#state;
    // Also removes the dump.
    const outcome = replacementId ? await openDatabase(replacementId).learnOutcome() : "unchanged";
    if (this.#state.database === "unknown") this.#state.database = outcome;
    const { database } = this.#state;
    if (database === "pushed" || database === "restored") await emptyCaches(capi, installId);
    if (database === "unknown" && isTold) return;
    const name = siteData.getSite(siteId)?.name ?? "a deleted site";
    const text = `The push of "${name}" to ${installName} was cut short. ${describe(this.#state)}`;
    const title = "Uh-oh! We ran into an issue when pushing to Veltrane.";
    errorHandler.tell({ title, text, error: new Error("A push was cut short.") });
    if (database === "unknown") this.note({ isTold: true });
    else this.#notes.forget(installName);
  }

  /** Says what people find there. As long as nobody knows how an earlier push has ended, that counts. */
  describe(): string {
    return describe(this.#notes.get(this.installName) ?? this.#state);
  }
}

const createNotes = (services: Services) => new UnfinishedWork<State>(services, "unfinished-pushes");

function describe({ installName, hasNewFiles, database }: State): string {
  if (database === "pushed") return "All that you have pushed is there.";
  const old = "The database there is as it was before.";
  const databaseStates = {
    unchanged: old,
    restored: old,
    broken: `The database there could not be put back. What it held is kept there in the folder _velprivate. Your next push or pull of the database of ${installName} tries again first.`,
    unknown:
      "Nobody could tell yet whether the database there is the old or the new one. Orvel asks again when it starts next.",
  };
  return databaseStates[database] + (hasNewFiles ? " Some files there may be new or deleted already." : "");
}
