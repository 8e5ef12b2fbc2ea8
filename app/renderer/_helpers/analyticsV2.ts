import { AnalyticsV2API } from "../../shared/analytics/AnalyticsV2API.ts";
import { sendIPCEvent } from "../../shared/ipc/sendIPCEvent.ts";

/** Records analytics events of this window. The main process sends them if the user has agreed. */
export const analyticsV2 = new AnalyticsV2API({
  track: (event, properties) => sendIPCEvent("analyticsV2:deliver", event, properties),
  identify: (traits) => sendIPCEvent("analyticsV2:identify", { traits }),
});
