import { setTimeout as delay } from "node:timers/promises";
import { expect, test } from "vitest";
import { KeyedLock } from "./KeyedLock.ts";

test("the tasks of one key run one after another, whether they succeed or not", async () => {
  const lock = new KeyedLock();
  const steps: string[] = [];
  const task = (name: string, ms: number) => async () => {
    steps.push(`${name} begins`);
    await delay(ms);
    steps.push(`${name} ends`);
    if (name === "failing") throw new Error(name);
    return name;
  };
  const results = await Promise.allSettled([
    lock.run("a", task("failing", 30)),
    lock.run("a", task("second", 1)),
    lock.run("b", task("other", 10)),
  ]);
  expect(results.map(({ status }) => status)).toEqual(["rejected", "fulfilled", "fulfilled"]);
  expect(steps).toEqual([
    "failing begins",
    "other begins",
    "other ends",
    "failing ends",
    "second begins",
    "second ends",
  ]);
});

test("a task that takes too long fails, knows it, and holds up nobody", async () => {
  const lock = new KeyedLock({ maxHoldingMs: 30 });
  let signal: AbortSignal | undefined;
  const endless = lock.run("a", (given) => {
    signal = given;
    return new Promise(() => {});
  });
  const next = lock.run("a", () => "next");
  await expect(endless).rejects.toThrow('A task under the lock "a" has taken longer than 30 ms.');
  expect(signal?.aborted).toBe(true);
  expect(await next).toBe("next");
});
