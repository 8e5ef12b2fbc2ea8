import { beforeEach, expect, test } from "vitest";
import { updaterUrls } from "../../../shared/constants/updaterUrls.ts";
import { processContext } from "../../../shared/processContext.ts";
import { findRelease, isMachineIncludedInRollout, type ReleaseRecord, type ReleaseSearch } from "./findRelease.ts";

const platform = "win32-x64-production";
const records = new Map<string, unknown>();

beforeEach(() => {
  records.clear();
  processContext.orvelVersion = "10.2.0";
});

/** The newest release first. */
function publish(...releases: (Partial<ReleaseRecord> & { name?: string })[]): void {
  records.set(
    updaterUrls.ORVEL_RELEASES,
    releases.map((_, age) => ({ version: "1.0.0", build_number: age })),
  );
  for (const [age, release] of releases.entries()) {
    const archive = `${updaterUrls.ORVEL_RELEASE_ARCHIVE_BASE}/1.0.0+${age}/updates.json`;
    records.set(age === 0 ? updaterUrls.ORVEL_STABLE_CHANNEL : archive, { [platform]: { update: `release-${age}` } });
    records.set(`release-${age}`, release);
  }
}

async function find(search: Partial<ReleaseSearch> = {}, machine: object = { id: "machine" }) {
  const httpGateway = { jsonRequest: async (url: string) => records.get(url) };
  const services = { httpGateway, userData: { get: () => machine } } as unknown as Parameters<typeof findRelease>[0];
  return await findRelease(services, { platform, ...search });
}

const noOne = { rollout: { rolloutPercentage: 0 } };

test.each([
  ["10.1.9", {}, null],
  ["10.2.0+7", {}, null],
  ["10.2.0-beta.1", {}, null],
  ["10.2.1-beta.1", {}, "10.2.1-beta.1"],
  ["10.3.0", {}, "10.3.0"],
  ["10.1.0", { forceUpgrade: true }, "10.1.0"],
])("of version %s with %j, this version gets %s", async (version, search, found) => {
  publish({ version });
  expect((await find(search))?.version ?? null).toBe(found);
});

test("a machine outside the rollout gets the newest release that it may have", async () => {
  publish({ version: "10.5.0", ...noOne }, { version: "10.4.0", ...noOne }, { version: "10.3.0" });
  expect((await find({ automatedCheck: true }))?.version).toBe("10.3.0");
  expect((await find({ skipRollout: true }))?.version).toBe("10.5.0");
  expect((await find({}, { id: "machine", alwaysAutoUpdate: true }))?.version).toBe("10.5.0");
  publish(...Array.from({ length: 6 }, () => ({ version: "10.5.0", ...noOne })), { version: "10.3.0" });
  expect(await find()).toBeNull();
});

test("a release that is only for those who ask is never offered by itself", async () => {
  publish({ version: "10.5.0", rollout: { autoUpdate: false } }, { version: "10.4.0" });
  expect([await find({ automatedCheck: true }), (await find({ skipRollout: true }))?.version]).toEqual([
    null,
    "10.5.0",
  ]);
});

test("older records have their version as name, and notes that say no more", async () => {
  publish({ name: "10.5.0", notes: "10.5.0", url: "https://orvel.example/orvel.exe" });
  expect(await find()).toEqual({ name: "10.5.0", version: "10.5.0", url: "https://orvel.example/orvel.exe" });
});

test.each([
  ["no entry for this platform", {}, "Current platform not found"],
  ["an error page", null, "no list of releases"],
])("%s is a failure, not the absence of a release", async (_what, feed, message) => {
  records.set(updaterUrls.ORVEL_STABLE_CHANNEL, feed);
  await expect(find()).rejects.toThrow(message);
});

test("machines have a fixed place in a rollout", () => {
  // The CRC-32 of this text is 0xcbf43926, which is 79.67 percent of the highest.
  const isIncluded = (percentage: number) => isMachineIncludedInRollout("123456789", percentage);
  expect([0, 79.6, 79.7, 100].map(isIncluded)).toEqual([false, false, true, true]);
});
