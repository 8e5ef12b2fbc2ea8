import { type AnalyticsOutlet, AnalyticsV2API } from "../../../shared/analytics/AnalyticsV2API.ts";
import { readSettings } from "../../../shared/constants/settings.ts";
import { isOrvelBeta, isUiAutomationMode } from "../../../shared/helpers/buildChannel.ts";
import { processContext } from "../../../shared/processContext.ts";
import { UserData } from "../app/UserData.ts";
import { AnalyticsClient } from "./AnalyticsClient.ts";

export const analyticsClient = new AnalyticsClient(() => readSettings(UserData, "analytics-settings").writeKey);

/** Usage events are sent if the user has agreed. Beta builds always send them. */
export function isAnalyticsEnabled(): boolean {
  return (
    isOrvelBeta() || UserData.get<{ enabled: boolean | null }>("data-collection", { enabled: null }).enabled === true
  );
}

const userId = () => processContext.machineInfo?.id ?? null;

/** All usage events leave the machine here, those of windows too. Checks the user's choice for each event. */
export const analyticsOutlet: AnalyticsOutlet = {
  track(event, properties) {
    if (isUiAutomationMode() || !isAnalyticsEnabled()) return;
    analyticsClient.send({ type: "track", event, userId: userId(), properties });
  },
  identify(traits) {
    if (isAnalyticsEnabled()) analyticsClient.send({ type: "identify", userId: userId(), traits });
  },
};

/** Records what happens in the main process. */
export const analyticsV2 = new AnalyticsV2API(analyticsOutlet);
