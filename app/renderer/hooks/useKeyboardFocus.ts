import { type KeyboardEvent, useState } from "react";

/** Moves the focus among items, such as tabs, by the arrow keys, Home and End. */
export function useKeyboardFocus(items: readonly unknown[]) {
  /** By index. The caller enters each item's element. */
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
