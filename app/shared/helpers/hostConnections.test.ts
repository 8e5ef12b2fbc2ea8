/*
 * Follows one site object through connecting, moving to another remote site and disconnecting. The
 * steps build on each other, because the functions change the site itself and also return the
 * members to store.
 */
import { expect, test } from "vitest";
import type { SiteJSON } from "../types/SiteJSON.ts";
import {
  getHostConnectionRemoteSiteId,
  updateHostConnection,
  updateHostConnectionRemoteSite,
} from "./hostConnections.ts";

test("a site has one connection at most, which is replaced in place", () => {
  const site: Pick<SiteJSON, "hostConnections"> = {};
  // There is no connection to take a `hostId` from, so a remote site id alone creates none.
  expect(updateHostConnectionRemoteSite(site, "7")).toEqual({ hostConnections: null });

  updateHostConnection({ site, hostId: "vel", userId: "ann", remoteSiteId: "1", remoteSiteEnv: "staging" });
  // The environment isn't passed on, so "staging" is dropped along with the old id.
  const connected = updateHostConnectionRemoteSite(site, "2");
  expect(connected).toEqual({ hostConnections: [{ hostId: "vel", userId: "ann", remoteSiteId: "2" }] });
  expect(site).toEqual(connected);
  expect(getHostConnectionRemoteSiteId(site)).toBe("2");

  expect(updateHostConnection({ site, userId: "ann" })).toEqual({ hostConnections: null });
  expect(getHostConnectionRemoteSiteId(site)).toBeUndefined();
});
