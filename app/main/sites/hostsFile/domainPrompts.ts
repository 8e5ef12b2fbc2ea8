import { askFor } from "../../../node/elevation/sudo.ts";
import { showNotification } from "../../platform/messages/showNotification.ts";

let needed = new AbortController();

/** Runs what needs an administrator's password before domains lead to sites. People read what each prompt is for. */
export function askForDomains<Result>(
  notification: { title: string; body: string },
  work: () => Promise<Result>,
): Promise<Result> {
  return askFor({ announce: () => showNotification(notification), signal: needed.signal }, work);
}

/** For when sites have no domains any more. What waits for an answer fails. */
export function closeDomainPrompts(): void {
  needed.abort();
  needed = new AbortController();
}
