import { expect, test } from "vitest";
import { sanitizeUrl } from "./TarnwellStoreHelpers.ts";

test.each([
  ["//pictures.test/ann?s=96&default=blank", "https://pictures.test/ann?s=96&default=404"],
  ["https://pictures.test/user-spacer.gif", null],
  ["https://pictures.test/my-user-spacer.gif", "https://pictures.test/my-user-spacer.gif"],
  [null, null],
])("the picture %s is fetched from %s", (address, expected) => {
  expect(sanitizeUrl(address)).toBe(expected);
});
