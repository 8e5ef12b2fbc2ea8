import { expect, test } from "vitest";
import { formatCredits } from "./formatCredits.ts";

test("only line ends between words become spaces, and long gaps close", () => {
  expect(formatCredits("one\ntwo (2021),\nthree.\n\nfour \nfive\n<b>six</b>")).toBe(
    "one two (2021), three.\n\nfour \nfive\n<b>six</b>",
  );
  expect(formatCredits("a  b   c")).toBe("a  bc");
});
