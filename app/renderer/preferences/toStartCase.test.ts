import { expect, test } from "vitest";
import { toStartCase } from "./toStartCase.ts";

test.each([
  ["GENERAL settings", "General Settings"],
  ["my-addon_OPTIONS", "My Addon Options"],
  ["don't  cache2day", "Dont Cache 2 Day"],
  ["Über café", "Uber Cafe"],
  ["настройки", "Настройки"],
])("%s becomes %s", (text, expected) => {
  expect(toStartCase(text)).toBe(expected);
});
