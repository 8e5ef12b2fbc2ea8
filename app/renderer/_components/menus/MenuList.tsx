import { useRef } from "react";
import { usePresence } from "../usePresence.ts";
import { Ground } from "./Ground.tsx";
import { MenuLevel, type MenuStart, type Nested } from "./MenuLevel.tsx";
import type { Rectangle } from "./placeMenu.ts";

interface MenuListProps<Item extends Nested<Item>> {
  items: readonly Item[];
  isOpen: boolean;
  /** The button's area in the window, or a point for a context menu. The menu is at least as wide. */
  anchor: Rectangle;
  /** Names the menu for screen readers. */
  label?: string | undefined;
  start?: MenuStart;
  /** Called once when the menu closes: with the chosen item, or with null if nothing was chosen. */
  onClose: (item: Item | null) => void;
  /** Called when the left or right arrow key leaves the menu. */
  onStep?: (step: -1 | 1) => void;
  /** Height at the top of the window that stays clickable while the menu is open. */
  freeAbove?: string;
}

/** A menu above everything else in the page, with submenus of any depth. */
export function MenuList<Item extends Nested<Item>>(props: MenuListProps<Item>) {
  const { items, isOpen, anchor, label, start = "none", onClose, onStep, freeAbove } = props;
  const list = useRef<HTMLUListElement>(null);
  const isPresent = usePresence(isOpen, list);

  if (!isPresent) return null;
  return (
    <>
      <Ground isOpen={isOpen} freeAbove={freeAbove} onDismiss={() => onClose(null)} />
      <MenuLevel
        ref={list}
        items={items}
        isOpen={isOpen}
        anchor={anchor}
        side="below"
        label={label}
        start={start}
        onChoose={(item: Item) => onClose(item)}
        onLeave={() => onClose(null)}
        onStep={onStep}
      />
    </>
  );
}
