/*
 * Checks the corner that `placeMenu` returns for a menu of 200 by 200 pixels in a window of 600 by
 * 500.
 */
import { expect, test } from "vitest";
import { placeMenu } from "./placeMenu.ts";

/**
 * Anchors measure 100 by 30. At left 500, neither 500 nor 600 - 200 = 400 leaves the margin of 4
 * free, so the menu moves to 600 - 200 - 4 = 396.
 */
const anchor = (left: number, top: number) => ({ left, top, right: left + 100, bottom: top + 30 });

test.each([
  ["below its anchor", "below", anchor(50, 50), { left: 50, top: 80 }],
  ["above it at the window's lower edge", "below", anchor(50, 400), { left: 50, top: 200 }],
  ["with their right edges in line if there is no room", "below", anchor(450, 50), { left: 350, top: 80 }],
  ["back from the right edge", "below", anchor(500, 50), { left: 396, top: 80 }],
  ["beside its row", "beside", anchor(50, 50), { left: 150, top: 50 }],
  ["on the other side at the right edge", "beside", anchor(350, 380), { left: 150, top: 296 }],
] as const)("a menu opens %s", (_, side, place, expected) => {
  expect(placeMenu(place, side, { width: 200, height: 200 }, { width: 600, height: 500 })).toEqual(expected);
});
