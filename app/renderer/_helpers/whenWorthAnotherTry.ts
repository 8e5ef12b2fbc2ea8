const pauseMs = 30_000;

/** Resolves when a service that gave no answer may give one: after a while, but not as long as there is no network. */
export async function whenWorthAnotherTry(): Promise<void> {
  await new Promise((resolve) => setTimeout(resolve, pauseMs));
  if (!navigator.onLine) await new Promise((resolve) => window.addEventListener("online", resolve, { once: true }));
}
