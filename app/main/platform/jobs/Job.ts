import { createShortId } from "../../../node/createShortId.ts";

export const jobStatuses = ["created", "running", "successful", "failed"] as const;
export type JobStatus = (typeof jobStatuses)[number];

/** A long operation that its client follows by asking for it again. */
export class Job {
  readonly id = createShortId();
  /** Who made it. */
  readonly meta: Record<string, unknown>;
  status: JobStatus = "created";
  logs = "";
  error?: unknown;

  constructor(meta: Record<string, unknown>) {
    this.meta = meta;
  }

  /** The job runs when this returns, ends as the operation ends, and hands its failure on. */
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
