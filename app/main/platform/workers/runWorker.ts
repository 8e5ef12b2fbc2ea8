import { basename } from "node:path";
import { workerFork } from "./workerFork.ts";

/** Starts a worker, sends it the job and waits for the result. Fails if the worker ends without a result. */
export async function runWorker<Result>(scriptPath: string, job: object): Promise<Result> {
  const name = basename(scriptPath);
  const worker = workerFork(scriptPath);
  if (!worker) throw new Error(`The worker ${name} could not be started.`);
  const { promise, resolve, reject } = Promise.withResolvers<Result>();
  worker.once("done", resolve);
  worker.once("error", reject);
  // Unlike `exit`, this event always comes after the last message.
  worker.once("close", (code, signal) => {
    reject(new Error(`The worker ${name} ended without a result (${signal ?? `code ${code}`}).`));
  });
  worker.send(job);
  return await promise;
}
