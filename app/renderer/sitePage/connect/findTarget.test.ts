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
];
const connected = { remoteSiteId: "shop", remoteSiteEnv: "staging" };

test.each([
  ["what the site was connected with", {}, connected, "shop", "staging", true],
  ["the default of a connection without environment", {}, { remoteSiteId: "shop" }, "shop", "production", true],
  ["another environment", { environment: "production" }, connected, "shop", "production", false],
  ["another site", { remoteSiteId: "blog", environment: "staging" }, connected, "blog", "staging", false],
  ["no environment if the default is missing", { remoteSiteId: "blog" }, connected, "blog", undefined, false],
  ["nothing in place of a site that is gone", { remoteSiteId: "gone" }, connected, undefined, undefined, false],
  [
    "nothing in place of a chosen environment that is gone",
    { environment: "development" },
    connected,
    "shop",
    undefined,
    false,
  ],
  ["nothing in place of the usual one", {}, { ...connected, remoteSiteEnv: "development" }, "shop", undefined, true],
  ["no site that can't be transferred", {}, { remoteSiteId: "network" }, undefined, undefined, true],
] as const)("the target is %s", (_case, chosen, connection, remoteSiteId, expectedEnvironment, isUsual) => {
  const { remoteSite, environment, ...target } = findTarget(remoteSites, chosen, connection);
  expect([remoteSite?.id, environment, target.isUsual]).toEqual([remoteSiteId, expectedEnvironment, isUsual]);
});
