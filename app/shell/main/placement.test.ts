import { expect, test } from "vitest";
import { fitToScreens, type Placement } from "./placement.ts";

const first = { availLeft: 0, availTop: 30, availWidth: 1440, availHeight: 870, isPrimary: true };
const second = { availLeft: 1440, availTop: 0, availWidth: 1920, availHeight: 1080, isPrimary: false };

// On other systems, the bounds of a window count its title bar.
test.runIf(process.platform === "linux").each<[string, Placement, object]>([
  ["without a place", { width: 1200, height: 800 }, { x: 120, y: 85, width: 1200, height: 800 }],
  ["where it stood", { x: 1500, y: 9, width: 900, height: 700 }, { x: 1500, y: 9, width: 900, height: 700 }],
  ["as high as its screen", { x: 9, y: 54, width: 900, height: 846 }, { x: 9, y: 54, width: 900, height: 846 }],
  [
    "from a screen that is gone",
    { x: 4000, y: 9, width: 900, height: 700 },
    { x: 270, y: 135, width: 900, height: 700 },
  ],
  ["larger than its screen", { x: 0, y: 30, width: 2000, height: 1000 }, { x: 0, y: 70, width: 1440, height: 830 }],
])("a window %s comes where it can be seen", (_name, placement, expected) => {
  expect(fitToScreens(placement, [second, first])).toEqual(expected);
});
