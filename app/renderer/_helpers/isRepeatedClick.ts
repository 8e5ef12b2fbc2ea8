/** How many clicks in a row have hit no control before the first one that has. */
let clicksElsewhere = 0;

/** Whoever closes a menu by a click beside it goes on at once, and means the next click. But the browser counts both. */
export function setClicksElsewhere(count: number): void {
  clicksElsewhere = count;
}

/** Whether this is the second half of a double click, or a later one of many. Keys never repeat a click. */
export function isRepeatedClick({ detail }: { detail: number }): boolean {
  return detail - clicksElsewhere > 1;
}
