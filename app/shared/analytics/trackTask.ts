import type { AnalyticsProperties, AnalyticsV2API } from "./AnalyticsV2API.ts";

/** Records that a task begins, and later whether it has succeeded. */
export async function trackTask<Result>(
  analyticsV2: Pick<AnalyticsV2API, "trackEventWithStatus">,
  event: string,
  properties: AnalyticsProperties,
  task: () => Promise<Result>,
): Promise<Result> {
  const record = analyticsV2.trackEventWithStatus(event, properties);
  record("start");
  try {
    const result = await task();
    record("success");
    return result;
  } catch (error) {
    record("failure");
    throw error;
  }
}
