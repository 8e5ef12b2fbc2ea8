import { createShortId } from "../../../node/createShortId.ts";

export const jobStatuses = ["created", "running", "successful", "failed"] as const;
export type JobStatus = (typeof jobStatuses)[number];

/** A long operation. Clients query it repeatedly to follow its progress. */
export class Job {
  readonly id = createShortId();
  /** Describes who created the job. */
  readonly meta: Record<string, unknown>;
  status: JobStatus = "created";
  logs = "";
  error?: unknown;

  constructor(meta: Record<string, unknown>) {
    this.meta = meta;
  }

  /** Marks the job as running, and as successful or failed when the operation ends. Rethrows the operation's error. */
  async await(operation: Promise<unknown>): Promise<this> {
    this.start();
    try {
      await operation;
    } catch (error) {
      this.fail(error);
      throw error;
    }
    this.succeed();
    return this;
  }

  start(): void {
    this.status = "running";
  }

  succeed(): void {
    this.status = "successful";
  }

  fail(error: unknown): void {
    this.status = "failed";
    this.error = error;
  }

  log(text: string): void {
    this.logs += text;
  }
}
