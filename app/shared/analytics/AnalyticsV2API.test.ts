import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { processContext } from "../processContext.ts";
import { type AnalyticsOutlet, AnalyticsV2API } from "./AnalyticsV2API.ts";
import { getElTrackAttrs, type TrackedElement } from "./trackElements.ts";

const track = vi.fn<AnalyticsOutlet["track"]>();
const analyticsV2 = new AnalyticsV2API({ track, identify: () => {} });

beforeEach(() => {
  processContext.orvelVersion = "10.2.0";
  globalThis.sessionId = "session-1";
});
afterEach(() => {
  track.mockReset();
  delete processContext.userInfo;
});

test.each([
  ["v2_site_start", "v2_site_start"],
  ["v2SiteStart", "v2SiteStart"],
  ["siteStart", "v2_site_start"],
  ["  open HTTPServer (php8Ready)", "v2_open_http_server_php_8_ready"],
])("the event %j is sent as %j", (event, name) => {
  analyticsV2.trackEvent(event);
  expect(track).toHaveBeenCalledWith(name, { orvelVersion: "10.2.0", sessionId: "session-1" });
});

test("all stages of an operation have the properties of its beginning", () => {
  const properties = { host: "VEL" };
  const record = analyticsV2.trackEventWithStatus("v2_backup_created", properties);
  properties.host = "TW";
  processContext.userInfo = { email: "ann@example.com" };
  record("start");
  record("failure");
  record();
  const kept = { orvelVersion: "10.2.0", sessionId: "session-1", host: "VEL" };
  expect(track.mock.calls).toEqual([
    ["v2_backup_created_start", kept],
    ["v2_backup_created_failure", kept],
    ["v2_backup_created", kept],
  ]);
});

test("only a known account takes the place of what the caller tells", () => {
  processContext.userInfo = { email: "ann@example.com", hubEmail: "hub@example.com" };
  analyticsV2.trackEvent("v2_sign_in", { email: "other@example.com", velEmail: "vel@example.com", sessionId: "mine" });
  expect(track.mock.lastCall?.[1]).toEqual({
    orvelVersion: "10.2.0",
    sessionId: "mine",
    email: "ann@example.com",
    velEmail: "vel@example.com",
  });
});

test("a failure to record is nobody's problem", () => {
  track.mockImplementation(() => {
    throw new Error("no way out");
  });
  expect(() => analyticsV2.trackEvent("v2_site_start")).not.toThrow();
});

test.each<[TrackedElement | "" | undefined, string | undefined, object | undefined]>([
  ["ConfirmCheckbox", undefined, { id: "ConfirmCheckbox_Input" }],
  ["SiteApplyServiceSwap", "php", { id: "SiteApplyServiceSwap_php_Action" }],
  ["SiteConnectPush", "", { id: "SiteConnectPush_Action" }],
  ["", "php", undefined],
  ["toString" as TrackedElement, undefined, undefined],
])("the element %j in the role %j is followed as %j", (element, role, attributes) => {
  expect(getElTrackAttrs(element, role)).toEqual(attributes);
});
