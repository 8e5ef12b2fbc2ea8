import { expect, test } from "vitest";
import type { SiteStatus } from "../../shared/constants/siteStatuses.ts";
import { getSiteStatusClass } from "./getSiteStatusClass.ts";

test.each([
  ["exporting", "Processing"],
  ["pushing_to_my_host", "Processing"],
  ["synced_to_my_host", "Gray"],
])("a site with the status %s is drawn as %s, so that one which does nothing can be started", (status, expected) => {
  expect(getSiteStatusClass(status as SiteStatus)).toBe(expected);
});
