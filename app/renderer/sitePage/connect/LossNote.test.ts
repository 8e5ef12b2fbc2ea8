import { expect, test } from "vitest";
import { describeLoss } from "./LossNote.tsx";

test.each([
  ["all", true, "replaces the files and database"],
  ["unknown", true, undefined],
  [undefined, true, "replaces the database"],
  [{ changed: 1, deleted: 0 }, false, "changes 1 file"],
  [{ changed: 0, deleted: 2 }, true, "deletes 2 files and replaces the database"],
  [{ changed: 3, deleted: 1 }, true, "changes 3 files, deletes 1 file and replaces the database"],
  [{ changed: 0, deleted: 0 }, false, undefined],
] as const)("a transfer of %j files, with the database: %s", (files, includeDatabase, expected) => {
  expect(describeLoss(files, includeDatabase)).toBe(expected);
});
