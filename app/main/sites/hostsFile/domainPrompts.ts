import { askFor } from "../../../node/elevation/sudo.ts";
import { unlessAborted } from "../../../node/unlessAborted.ts";
import { showNotification } from "../../platform/messages/showNotification.ts";

let needed = new AbortController();

/** Runs what needs an administrator's password before domains lead to sites. People read what each prompt is for. */
export function askForDomains<Result>(
  notification: { title: string; body: string },
  work: () => Promise<Result>,
): Promise<Result> {
  const { signal } = needed;
  const answer = askFor({ announce: () => showNotification(notification), signal }, work);
  // Whoever wants domains again right after a prompt was closed would otherwise seem to have refused it.
  return unlessAborted(answer, signal);
}

/** For when sites have no domains any more. What waits for an answer fails. */
export function closeDomainPrompts(): void {
  needed.abort();
  needed = new AbortController();
}
