/*
 * Checks in which order a SiteQueue lets operations run, by a log to which each operation writes
 * when it begins and when it ends. The short delay between these two entries gives operations that
 * ought to wait the chance to overlap, so the order of the entries shows whether a site's turn was
 * really held.
 */
import { setTimeout as delay } from "node:timers/promises";
import { beforeEach, expect, test } from "vitest";
import { SiteQueue } from "./SiteQueue.ts";

let queue: SiteQueue;
let log: string[];
beforeEach(() => {
  queue = new SiteQueue();
  log = [];
});

const operate = (siteId: string, name: string, inner?: () => Promise<unknown>) =>
  queue.run(siteId, async () => {
    log.push(`${name} begins`);
    await delay(5);
    await inner?.();
    log.push(`${name} ends`);
  });

test("operations on one site wait for each other, those on two sites don't", async () => {
  const failing = queue.run("a", () => Promise.reject(new Error("no")));
  await Promise.all([expect(failing).rejects.toThrow("no"), operate("a", "1"), operate("a", "2"), operate("b", "3")]);
  expect(log.indexOf("2 begins")).toBeGreaterThan(log.indexOf("1 ends"));
  expect(log.indexOf("3 begins")).toBeLessThan(log.indexOf("1 ends"));
});

test("what an operation awaits runs within it, also through an operation on another site", async () => {
  // `stop` finds `swap` two levels up and runs at once. If it queued for `a` instead, `swap` would
  // wait for itself without end.
  await operate("a", "swap", () => operate("b", "copy", () => operate("a", "stop")));
  expect(log).toEqual(["swap begins", "copy begins", "stop begins", "stop ends", "copy ends", "swap ends"]);
});

test("what an operation leaves behind waits its turn", async () => {
  const left: Promise<void>[] = [];
  await operate("a", "start", async () => {
    left.push(queue.runOutside(() => operate("a", "swap")));
    // Asks for a turn after 20 ms, when `start` is over but still the operation in this async
    // context. It has to queue all the same, behind `next`, which takes more than 30 ms.
    left.push(delay(20).then(() => operate("a", "late")));
  });
  left.push(operate("a", "next", () => delay(30)));
  await Promise.all(left);
  expect(log.filter((line) => line.endsWith("begins"))).toEqual(
    ["start", "swap", "next", "late"].map((name) => `${name} begins`),
  );
  expect(log.every((line, index) => line.endsWith("begins") === (index % 2 === 0))).toBe(true);
});

test("what an operation leaves to the end of its turn comes after the answer and before the next operation", async () => {
  // `change` has no turn of its own, so `rest` goes to the end of the turn of `pull`.
  const first = operate("a", "pull", () =>
    operate("a", "change", async () => queue.runAfterwards("a", () => operate("a", "rest"))),
  );
  const next = operate("a", "stop");
  await first;
  log.push("answer");
  await next;
  expect(log.filter((line) => !line.endsWith("begins"))).toEqual([
    "change ends",
    "pull ends",
    "answer",
    "rest ends",
    "stop ends",
  ]);
});
