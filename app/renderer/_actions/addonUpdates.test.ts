import { expect, test } from "vitest";
import { computeAvailableAddonUpdateCount, isAddonUpdateAvailable } from "./addonUpdates.ts";

test.each([
  ["1.0.0-beta.1", "1.0.0", true],
  ["1.0.0", "1.0.1", true],
  ["1.0.0", "1.0.0", false],
  ["1.0.0+1", "1.0.0+2", false],
  ["2.0.0", "1.9.0", false],
  ["first", "1.0.0", false],
  ["1.0.0", undefined, false],
])("from %s to %s is an update: %s", (installed, offered, isUpdate) => {
  expect(Boolean(isAddonUpdateAvailable(installed, offered))).toBe(isUpdate);
});

test("only add-ons whose latest release is newer are counted", () => {
  const catalogue = [
    { slug: "notes", releases: [{ version: "2.0.0" }, { version: "1.0.0" }] },
    { slug: "images", releases: [{ version: "1.0.0" }, { version: "9.0.0" }] },
    { slug: "empty", releases: [] },
  ];
  const installed = ["notes", "images", "empty", "own"].map((slug) => ({ slug, version: "1.0.0" }));
  expect(computeAvailableAddonUpdateCount(installed, catalogue)).toBe(1);
});
