/*
 * Checks which paths are moved to the junction, whose setting is module state and so is reset
 * after each test.
 */
import { afterEach, expect, test } from "vitest";
import { getSafePath, setProfileJunction } from "./getSafePath.ts";

afterEach(() => {
  setProfileJunction(undefined);
});

// "Josésito" only begins like the profile folder, so it stays. A path that is all ASCII is
// returned before any comparison.
test.each([
  ["C:/Users/José/Orvel Sites/shop", "C:\\orvelwp\\Orvel Sites\\shop"],
  ["C:\\USERS\\JOSÉ", "C:\\orvelwp"],
  ["C:\\Users\\José\\Café", "C:\\orvelwp\\Café"],
  ["C:\\Users\\Josésito\\shop", "C:\\Users\\Josésito\\shop"],
  ["D:/Sites/Café", "D:/Sites/Café"],
  ["C:/Users/ann", "C:/Users/ann"],
])("with a junction %s is opened as %s", (path, safePath) => {
  expect(getSafePath(path)).toBe(path);
  setProfileJunction({ from: "C:\\Users\\José", to: "C:\\orvelwp" });
  expect(getSafePath(path)).toBe(safePath);
});
