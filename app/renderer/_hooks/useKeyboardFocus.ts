import { type KeyboardEvent, useState } from "react";

/** Moves the focus between items, such as tabs, with the arrow keys, Home and End. */
export function useKeyboardFocus(items: readonly unknown[]) {
  /** By index. The caller has to add the element of each item. */
  const [focusableItems] = useState(() => new Map<number, HTMLElement>());
  const handleKeyDown = (event: KeyboardEvent, index: number) => {
    const count = items.length;
    const targets: Partial<Record<string, number>> = {
      ArrowRight: (index + 1) % count,
      ArrowLeft: (index - 1 + count) % count,
      Home: 0,
      End: count - 1,
    };
    const target = targets[event.key];
    if (target === undefined) return;
    event.preventDefault();
    focusableItems.get(target)?.focus();
  };
  return { focusableItems, handleKeyDown };
}
