/** Work on a large database takes minutes. When nobody wants the site any more, its servers are ended under it. */
export async function finishUnlessCancelled(
  work: Promise<unknown>,
  signal: AbortSignal | undefined,
  stopServers: () => Promise<void>,
): Promise<void> {
  const { promise: cancelled, resolve: endWaiting } = Promise.withResolvers<void>();
  signal?.addEventListener("abort", () => endWaiting(), { once: true });
  await Promise.race([work, cancelled]);
  if (signal?.aborted) await stopServers();
  await work;
}
