import { setImmediate } from "node:timers/promises";
import { expect, test } from "vitest";
import type { Services } from "./Services.ts";
import { recover } from "./recover.ts";

test("services recover in their order before sites can start, and those that fail or wait hold up none", async () => {
  const begun: string[] = [];
  const failing = { recover: () => Promise.reject(new Error("Disk full")) };
  const waiting = { recover: () => new Promise(() => {}) };
  const others: Record<string, object> = { addonInstaller: failing, siteProvisioner: waiting };
  const services = new Proxy({} as Services, {
    get: (_target, name: string) => {
      begun.push(name);
      if (name === "exportSite") throw new Error("can't be built");
      return others[name] ?? { recover: async () => {} };
    },
  });
  recover(services, "beforeSitesStart");
  // Whoever is loaded next must find the sites' queues taken.
  expect(begun.slice(0, 3)).toEqual(["addonInstaller", "siteProvisioner", "siteChanges"]);
  expect(begun.at(-1)).toBe("connectHistory");
  recover(services, "afterFirstWindow");
  expect(begun.at(-1)).toBe("capiPolling");
  // A failure that nobody catches would fail this test.
  await setImmediate();
});
