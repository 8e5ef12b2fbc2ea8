import type { AccountsFloor } from "./AccountsFloor.ts";

/** Tells the user why an account is no longer there. */
export function tellSignedOut({ sendIPCEvent }: Pick<AccountsFloor, "sendIPCEvent">, service: string): void {
  const message = `${service} has ended your sign-in. Please sign in again.`;
  sendIPCEvent("showToast", { toastTrigger: "account", toastType: "error", message });
}
