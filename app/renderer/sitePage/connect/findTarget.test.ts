import { expect, test } from "vitest";
import type { RemoteSite } from "../../_stores/connect/ConnectHostAdapterRemoteSiteBase.ts";
import { ConnectHostAdapterRemoteSiteIncompats } from "../../_stores/connect/connectIncompatibilities.ts";
import { findTarget } from "./findTarget.ts";

const none = new ConnectHostAdapterRemoteSiteIncompats();
const describe = (id: string, existing: string[], incompats = none) => {
  const environments = ["production", "staging"].map((value) => {
    return { value, disabled: !existing.includes(value), isDefault: value === "production" };
  });
  return { id, environments, incompats, incompatWarnings: none } as RemoteSite;
};
const remoteSites = [
  describe("shop", ["production", "staging"]),
  describe("blog", ["staging"]),
  describe("network", ["production"], { pull: new Set(["multisite"]), push: new Set() }),
  describe("custom", ["production"], { pull: new Set(["environment-custom"]), push: new Set() }),
];

test.each([
  ["what the site was connected with", {}, "shop", "shop", "production"],
  ["the choice", { remoteSiteId: "blog", environment: "staging" }, "shop", "blog", "staging"],
  ["no environment if the usual one is missing", { remoteSiteId: "blog" }, "shop", "blog", undefined],
  ["nothing in place of a site that is gone", { remoteSiteId: "gone" }, "shop", undefined, undefined],
  ["nothing in place of an environment that is gone", { environment: "development" }, "shop", "shop", undefined],
  ["no site that can't be transferred", {}, "network", undefined, undefined],
  ["the twin of a site with a custom environment, which was pushed before", {}, "custom", "custom", "production"],
] as const)("the target is %s", (_case, chosen, connectedSiteId, remoteSiteId, expectedEnvironment) => {
  const { remoteSite, environment } = findTarget(remoteSites, chosen, connectedSiteId);
  expect([remoteSite?.id, environment]).toEqual([remoteSiteId, expectedEnvironment]);
});
