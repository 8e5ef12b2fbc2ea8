import { basename } from "node:path";
import { workerFork, type WorkerMessage } from "./workerFork.ts";

/**
 * Starts a worker, sends it the job and waits for the result. Fails if the worker ends without a result, also when the
 * signal has ended it.
 */
export async function runWorker<Result>(
  scriptPath: string,
  job: object,
  environment?: Record<string, string>,
  signal?: AbortSignal,
): Promise<Result> {
  const name = basename(scriptPath);
  const worker = workerFork(scriptPath, environment);
  if (!worker) throw new Error(`The worker ${name} could not be started.`);
  const { promise, resolve, reject } = Promise.withResolvers<Result>();
  worker.once("done", resolve);
  worker.once("error", reject);
  worker.on("message", (message) => {
    const { failure } = Object(message) as WorkerMessage;
    if (failure) reject(new Error(failure));
  });
  // Unlike `exit`, this event always comes after the last message.
  worker.once("close", (code, signal) => {
    reject(new Error(`The worker ${name} ended without a result (${signal ?? `code ${code}`}).`));
  });
  const end = () => worker.kill("SIGKILL");
  signal?.addEventListener("abort", end);
  worker.once("close", () => signal?.removeEventListener("abort", end));
  if (signal?.aborted) end();
  else worker.send(job);
  return await promise;
}
