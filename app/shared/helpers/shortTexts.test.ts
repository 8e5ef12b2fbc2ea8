/*
 * Checks the short texts shown for statuses, lists, actions and initials, and the cutting of
 * remote names.
 */
import { expect, test } from "vitest";
import { stripAndTrimString } from "./remoteNames.ts";
import { getInitialsFromWords, sitesActionLabel, truncateList } from "./shortTexts.ts";
import { siteStatusText } from "./siteStatusText.ts";

// The prefix counts only with its underscore, so plain "pulling" is returned as it is.
test.each([
  ["pulling_finalizing", "Pulling"],
  ["pulling", "pulling"],
  ["pushing_v2", "Pushing"],
  ["halted", "stopped"],
  ["running", "running"],
  [undefined, undefined],
])("the status %s shows as %s", (status, text) => {
  expect(siteStatusText(status)).toBe(text);
});

// A list of exactly the maximum length gets no closing line.
test("long lists are cut", () => {
  const items = ["a", "b", "c", "d", "e"];
  expect(truncateList(items, ", ", 3)).toBe("a, b, c\n\n…and 2 others.");
  expect(truncateList(items, ", ", 5)).toBe("a, b, c, d, e");
});

test.each([
  [0, "Delete 0 sites"],
  [1, "Delete 1 site"],
  [3, "Delete 3 sites"],
])("an action on %i sites", (count, label) => {
  expect(sitesActionLabel("Delete", count)).toBe(label);
});

// The "𝒜" takes two UTF-16 units, so reading the initial by index would split it.
test("initials leave out empty words and keep whole characters", () => {
  expect(getInitialsFromWords(["Open", "", "𝒜road"])).toBe("O𝒜");
});

// The suffix counts towards the length: 10 leaves 7 characters before "stg". If the suffix alone
// is longer than the limit, it still stays whole.
test.each([
  ["My Site!", 10, "stg", "MySitestg"],
  ["My long site name", 10, "stg", "Mylongsstg"],
  ["My Site", 2, "stg", "stg"],
])("%j is cut to %i characters with the suffix %s", (text, length, suffix, expected) => {
  expect(stripAndTrimString(text, length, suffix)).toBe(expected);
});
