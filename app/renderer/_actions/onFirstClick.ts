import type { MouseEvent } from "react";
import { isRepeatedClick } from "../_helpers/isRepeatedClick.ts";

/**
 * For buttons that turn into their opposite, such as "Start site", and those that open a window each time. A site can start
 * so fast that the second half of a double click would stop it again.
 */
export function onFirstClick<Event extends MouseEvent>(act: (event: Event) => void): (event: Event) => void {
  return (event) => {
    if (!isRepeatedClick(event)) act(event);
  };
}
