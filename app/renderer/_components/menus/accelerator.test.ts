import { expect, test } from "vitest";
import { matchesAccelerator } from "./accelerator.ts";

const press = (keys: string, code = "") => {
  const names = keys.split(" ");
  return {
    ctrlKey: names.includes("Ctrl"),
    altKey: names.includes("Alt"),
    shiftKey: names.includes("Shift"),
    metaKey: names.includes("Meta"),
    key: names.at(-1),
    code,
  } as KeyboardEvent;
};

test.each([
  ["Ctrl+N", press("Ctrl n"), true],
  ["Ctrl+N", press("Ctrl Shift N"), false],
  ["Shift+Control+Z", press("Ctrl Shift Z"), true],
  ["Ctrl+,", press("Ctrl ,"), true],
  ["Ctrl+Plus", press("Ctrl +"), true],
  ["F11", press("F11"), true],
  ["Ctrl", press("Ctrl Control"), false],
  // A Russian keyboard types Cyrillic letters. On a French one, the key in the place of Q types an A.
  ["Ctrl+N", press("Ctrl т", "KeyN"), true],
  ["Ctrl+Q", press("Ctrl a", "KeyQ"), false],
])("%s, case %#", (accelerator, event, isMatch) => {
  expect(matchesAccelerator(event, accelerator)).toBe(isMatch);
});
