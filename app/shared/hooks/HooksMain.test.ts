/*
 * Checks how the shared `HooksMain` registry runs actions and filters: their order, results,
 * context and failures. The tests don't remove the callbacks they add, so each test uses hook
 * names of its own.
 */
import { setTimeout as delay } from "node:timers/promises";
import { expect, test } from "vitest";
import { HooksMain } from "./HooksMain.ts";

/**
 * Adds the test hooks to the registry's own interfaces, so that their names and argument types are
 * known to the calls below.
 */
declare module "./HooksMain.ts" {
  interface ActionHooks {
    "test:order": [step: string];
    "test:failure": [];
    "test:nobody": [];
  }
  interface FilterHooks {
    "test:number": [value: number, factor: number];
  }
}

test("actions run one after another, whatever their priority, and give their results in order", async () => {
  const events: string[] = [];
  HooksMain.addAction(
    "test:order",
    async (step) => {
      // The delay proves that actions wait for each other: if both started at once, "second now"
      // would be recorded first.
      await delay(5);
      events.push(`first ${step}`);
      return 1;
    },
    20,
  );
  HooksMain.addAction(
    "test:order",
    (step) => {
      events.push(`second ${step}`);
      return 2;
    },
    1,
  );

  expect(await HooksMain.doActions("test:order", "now")).toEqual([1, 2]);
  expect(events).toEqual(["first now", "second now"]);
  // A hook without actions gives undefined, not an empty list.
  expect(await HooksMain.doActions("test:nobody")).toBeUndefined();
});

test("a failing action ends the run and is named together with its hook", async () => {
  const events: string[] = [];
  HooksMain.addAction("test:failure", () => events.push("before"));
  // This function needs a name, because the error message is expected to contain it.
  HooksMain.addAction("test:failure", function sendInvoice() {
    throw new Error("no paper");
  });
  HooksMain.addAction("test:failure", () => events.push("after"));

  // The last part of the pattern expects the original error's stack below the message.
  await expect(HooksMain.doActions("test:failure")).rejects.toThrow(
    /^Error calling "sendInvoice" method in "test:failure" hook\.\n\nError: no paper\n +at /,
  );
  expect(events).toEqual(["before"]);
});

test("filters hand the value on and run with the registry as their context", () => {
  expect(HooksMain.applyFilters("test:number", 3, 2)).toBe(3);
  HooksMain.addFilter("test:number", (value) => value + 1);
  // The order and the context both show in the result: (3 + 1) * 2 is 8, while the opposite order
  // would give 7 and another `this` 0.
  HooksMain.addFilter("test:number", function double(this: unknown, value, factor) {
    return this === HooksMain ? value * factor : 0;
  });
  expect(HooksMain.applyFilters("test:number", 3, 2)).toBe(8);
  HooksMain.addFilter("test:number", () => {
    throw new RangeError("too much");
  });
  // Unlike an action's error, a filter's error keeps its message without any addition.
  expect(() => HooksMain.applyFilters("test:number", 3, 2)).toThrow(/^too much$/);
});
