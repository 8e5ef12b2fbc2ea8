import { expect, test } from "vitest";
import { quoteName, quoteText } from "./quoteSql.ts";

test("names and texts stay what they are, whatever stands in them", () => {
  expect(quoteName("wp`; DROP TABLE x")).toBe("`wp``; DROP TABLE x`");
  expect(() => quoteName("wp\\`; \\! rm")).toThrow("can't be a name");
  expect(quoteText("it's \\'")).toBe("'it''s \\\\'''");
});
