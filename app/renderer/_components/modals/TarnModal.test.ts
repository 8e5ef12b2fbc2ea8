/*
 * Drives the shared `TarnModal` without rendering anything: opening a second modal closes the
 * first, each `onClose` runs in turn, and closing with none open throws.
 */
import { expect, test } from "vitest";
import { TarnModal } from "./TarnModal.tsx";

test("each modal learns once that it closes, also when another takes its place", () => {
  const closed: string[] = [];
  const open = (title: string) => TarnModal.open({ title, content: null, onClose: () => closed.push(title) });
  open("first");
  open("second");
  expect(closed).toEqual(["first"]);
  TarnModal.onRequestClose();
  expect(closed).toEqual(["first", "second"]);
  expect(() => TarnModal.onRequestClose()).toThrow("No modal is open.");
});
