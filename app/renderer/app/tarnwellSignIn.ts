import { sendIPCEvent } from "../../shared/ipc/sendIPCEvent.ts";
import { analyticsV2 } from "../_helpers/analyticsV2.ts";
import { UserData } from "../_helpers/mainProcess.ts";

/** Nobody takes longer to sign in, and an old sign-in must not open the door for somebody else's link. */
const SIGN_IN_MS = 30 * 60 * 1000;

let openUntilMs = 0;

/** To be called when the user sets out to sign in to the older hosting platform, in their browser. */
export function beginTarnwellSignIn(): void {
  openUntilMs = Date.now() + SIGN_IN_MS;
}

/** The end of the sign-in. Any web page can open such a link, so one that nobody waits for changes nothing. */
export function handleTarnwellAuth(address: string): void {
  if (Date.now() > openUntilMs) return;
  const record = analyticsV2.trackEventWithStatus("v2_connect_host_authed", { host: "TW" });
  record("start");
  const query = URL.parse(address)?.searchParams;
  const [authKey, secret, clientId] = ["k", "s", "client_id"].map((name) => query?.get(name));
  if (!authKey || !secret || !clientId) {
    record("failure");
    return;
  }
  // False when the system can't encrypt it; then an account that was signed in before stays so.
  if (!UserData.set({ name: "tarnwell-api", data: { authKey, secret, clientId }, encrypted: true })) {
    record("failure");
    return;
  }
  openUntilMs = 0;
  record("success");
  sendIPCEvent("refreshTarnAPI");
}
