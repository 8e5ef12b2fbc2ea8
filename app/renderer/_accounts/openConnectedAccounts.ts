import { attachReturnPath } from "../_actions/routeParameters.ts";
import { orvelHistory } from "../_helpers/orvelHistory.ts";

/** Opens the preferences where accounts are connected. Closing them leads back to the current screen. */
export function openConnectedAccounts(): void {
  orvelHistory.push(attachReturnPath("/settings/connect"));
}
