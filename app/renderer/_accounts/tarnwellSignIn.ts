import { getTarnwellApp } from "../../shared/constants/tarnwellApp.ts";
import { sendIPCEvent } from "../../shared/ipc/sendIPCEvent.ts";
import { toast } from "../_components/feedback/toast.ts";
import { analyticsV2 } from "../_helpers/analyticsV2.ts";
import { ipcAsync } from "../_helpers/ipcAsync.ts";
import { UserData } from "../_helpers/mainProcess.ts";

/** Long enough to sign in. After that, links are ignored, so that an old sign-in can't let in somebody else's link. */
const SIGN_IN_MS = 30 * 60 * 1000;

let openUntilMs = 0;

/** Call this when the user starts to sign in to Tarnwell in their browser. */
export function beginTarnwellSignIn(): void {
  openUntilMs = Date.now() + SIGN_IN_MS;
}

/** Opens the page where people sign in. Resolves when it no longer counts, or if no browser opens. */
export async function signInToTarnwell(): Promise<void> {
  beginTarnwellSignIn();
  if (await ipcAsync("browserService:launch", getTarnwellApp().loginUrl)) {
    await new Promise((resolve) => setTimeout(resolve, SIGN_IN_MS));
  } else {
    const content = "Tarnwell could not be connected. No browser could be opened.";
    toast({ type: "error", content, pauseOnHover: true });
  }
}

/** Completes the sign-in. Any web page can open such a link, so it only counts after `beginTarnwellSignIn`. */
export async function handleTarnwellAuth(address: string): Promise<void> {
  if (Date.now() > openUntilMs) return;
  const record = analyticsV2.trackEventWithStatus("v2_connect_host_authed", { host: "TW" });
  record("start");
  const query = URL.parse(address)?.searchParams;
  const [authKey, secret, clientId] = ["k", "s", "client_id"].map((name) => query?.get(name));
  if (!authKey || !secret || !clientId) {
    record("failure");
    return;
  }
  const data = { authKey, secret, clientId };
  const failure = await UserData.set({ name: "tarnwell-api", data, encrypted: true }).then(
    // It answers false if the system can't encrypt the data.
    (isStored) => (isStored ? undefined : "The system’s secret store is not available."),
    (error: unknown) => {
      reportError(error);
      return "The sign-in could not be stored.";
    },
  );
  // A previous account then stays signed in.
  if (failure !== undefined) {
    record("failure");
    toast({ type: "error", content: `Tarnwell could not be connected. ${failure}`, pauseOnHover: true });
    return;
  }
  // Otherwise the window would still name whoever was signed in before.
  await UserData.remove("profiles-user");
  openUntilMs = 0;
  record("success");
  sendIPCEvent("refreshTarnAPI");
}

export function isTarnwellSignInOpen(): boolean {
  return Date.now() <= openUntilMs;
}
