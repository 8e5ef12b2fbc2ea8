import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { DateUtils } from "./DateUtils.ts";

beforeEach(() => {
  vi.useFakeTimers({ now: new Date(2024, 8, 1, 13, 9) });
});
afterEach(() => {
  vi.useRealTimers();
});

test.each([
  [new Date(2024, 8, 1, 0, 1), "Today"],
  [new Date(2024, 7, 1), "Aug 1"],
  [new Date(2024, 8, 30).getTime(), "Sept 30"],
  [new Date(2019, 8, 1), "9/1/19"],
  [new Date(2005, 11, 31), "12/31/05"],
])("%s as a recent or historical day is %s", (time, text) => {
  expect(DateUtils.formatAsTodayThisYearAndHistorical(time)).toBe(text);
});

test("parts of a date are chosen one by one", () => {
  const time = new Date(2024, 8, 1);
  expect(DateUtils.format(time, "month", "", "yyyy", " ")).toBe("September 2024");
  expect(DateUtils.format(time, "", "d", "")).toBe("1");
  expect(DateUtils.formatMonthDay(time, "mon")).toBe("Sep 1");
});

const afternoon = new Date(2024, 8, 1, 13, 9);

test.each([
  [afternoon, "Sep 1, 2024", "1:09 PM"],
  [afternoon.getTime(), "Sep 1, 2024", "1:09 PM"],
  ["2024-09-01T00:05:00", "Sep 1, 2024", "12:05 AM"],
  [undefined, "", ""],
  [null, "", ""],
  [" ", "", ""],
  ["soon", "", ""],
  [NaN, "", ""],
])("%s in English", (time, day, hour) => {
  expect(DateUtils.formatShortMonthDayYear(time)).toBe(day);
  expect(DateUtils.formatHourMinute(time)).toBe(hour);
});
