/*
 * Passes explicit times to the cache, so expiry is tested without waiting.
 */
import { expect, test } from "vitest";
import { Cache } from "./Cache.ts";

test("a value is there through its last millisecond, and a change makes a new cache", () => {
  const empty = new Cache();
  const cache = empty.set("a", 1, 10, 1000);
  expect(empty.has("a", 1000)).toBe(false);
  expect(cache.get("a", 1010)).toBe(1);
  expect(cache.has("a", 1011)).toBe(false);
  expect(() => cache.get("a", 1011)).toThrow("The key a does not exist");
  // Without a time, `set` uses the real clock, far past 1010, so its sweep drops `a`.
  expect(cache.set("b", 2).has("a", 1010)).toBe(false);
});

test("what is still good stays when many others have expired", () => {
  let cache = new Cache().set("good", true, 5000, 0);
  for (let index = 0; index < 100; index++) cache = cache.set(`old ${index}`, index, 10, 0);
  cache = cache.set("new", true, 5000, 1000);
  expect(cache.get("good", 1000)).toBe(true);
  expect(cache.get("new", 1000)).toBe(true);
  // At time 0 this entry would still be good, so only its removal explains the `false`.
  expect(cache.has("old 50", 0)).toBe(false);
});
