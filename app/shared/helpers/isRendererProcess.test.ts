/*
 * Checks how a window is told from other processes by the global `process` description.
 */
import { afterEach, expect, test, vi } from "vitest";
import { isRendererProcess } from "./isRendererProcess.ts";

afterEach(() => {
  vi.unstubAllGlobals();
});

// A missing description counts as a window. The title "browser" is enough without a type, while
// other titles, such as "node", are not.
test.each([
  ["a page without a process description", undefined, true],
  ["a page with one", { type: "renderer", title: "Orvel" }, true],
  ["a page whose process is called browser", { title: "browser" }, true],
  ["a worker", { title: "node" }, false],
  ["the main process of a shell that tells its kind", { type: "main", title: "Orvel" }, false],
])("tells %s", (_case, description, expected) => {
  vi.stubGlobal("process", description);
  expect(isRendererProcess()).toBe(expected);
});
