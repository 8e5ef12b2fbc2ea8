/*
 * Checks the replaced characters, trimmed ends and device names.
 */
import { expect, test } from "vitest";
import { toFileName } from "./toFileName.ts";

// "../../etc" first becomes "..-..-etc", and then loses only the dots at its beginning.
test.each([
  ["My Site", "My Site"],
  ["Müller & Söhne 2.0", "Müller & Söhne 2.0"],
  ["Shop/Blog: new?", "Shop-Blog- new-"],
  ["../../etc", "-..-etc"],
  ["a\nb\u0000c", "a-b-c"],
  [" .hidden. ", "hidden"],
  ["con.zip", "con-.zip"],
  [" .. ", ""],
])("%j becomes %j", (name, fileName) => {
  expect(toFileName(name)).toBe(fileName);
});
