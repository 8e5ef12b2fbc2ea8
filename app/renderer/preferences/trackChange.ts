import { analyticsV2 } from "../_helpers/analyticsV2.ts";

/** Records that the user has changed a setting in its pane, whether or not they apply it later. */
export function trackChange(
  control: "select" | "input" | "browse",
  label: string,
  [oldValue, newValue]: readonly [string, string],
): void {
  analyticsV2.trackEvent(`v2_preference_change_${control}`, { label, oldValue, newValue });
}

export function trackSwitch(label: string, isOn: boolean): void {
  analyticsV2.trackEventWithStatus("v2_preference_change_switch", { label })(isOn ? "enabled" : "disabled");
}
