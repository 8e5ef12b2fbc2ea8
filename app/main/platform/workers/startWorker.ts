import type { Logger } from "../../../shared/logging.ts";
import { describeReason } from "../../../node/describeReason.ts";
import { orvelLogger } from "../../../node/orvelLogger.ts";
import type { WorkerMessage } from "./workerFork.ts";

/**
 * A worker's script calls this function. It runs the one job that the main process sends, sends back the result or the
 * reason of a failure, and ends the process, with exit code 1 on failure.
 */
export function startWorker<Job>(name: string, work: (job: Job, logger: Logger) => unknown): void {
  const logger = orvelLogger.child({ thread: "worker", worker: name });
  const fail = (error: unknown) => {
    logger.error(`${name} failed.`, { error });
    process.send!({ failure: describeReason(error) } satisfies WorkerMessage, () => process.exit(1));
  };
  process.on("uncaughtException", fail);
  process.once("message", (job: Job) => {
    void finish(() => work(job, logger)).catch(fail);
  });
}

async function finish(work: () => unknown): Promise<void> {
  const result = await work();
  // Wait until the answer was sent. Exiting at once would lose it.
  await new Promise((resolve) => process.send!({ result } satisfies WorkerMessage, resolve));
  process.exit(0);
}
