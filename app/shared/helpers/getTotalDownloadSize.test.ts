import { expect, test } from "vitest";
import { getTotalDownloadSize } from "./getTotalDownloadSize.ts";

// 3.5 megabytes round to 4. A known size of 400,000 bytes gives 0, while null means that no size
// is known.
test.each([
  [[{ size: 1_500_000 }, { size: 2_000_000 }], 4],
  [[{ size: 400_000 }, {}, null], 0],
  [[{}, "item"], null],
  [[], null],
])("%j have %s megabytes", (items, megabytes) => {
  expect(getTotalDownloadSize(items)).toBe(megabytes);
});
