import { useRef } from "react";
import { usePresence } from "../usePresence.ts";
import { Ground } from "./Ground.tsx";
import { MenuLevel, type MenuStart, type Nested } from "./MenuLevel.tsx";
import type { Rectangle } from "./placeMenu.ts";

interface MenuListProps<Item extends Nested<Item>> {
  items: readonly Item[];
  isOpen: boolean;
  /** What the menu belongs to, in window coordinates; a point for a context menu. The menu is at least as wide. */
  anchor: Rectangle;
  /** Names the menu for screen readers. */
  label?: string | undefined;
  start?: MenuStart;
  /** Once for each opening: with the chosen item, or with null when nothing was chosen. */
  onClose: (item: Item | null) => void;
  /** The left or right arrow left the menu sideways. */
  onStep?: (step: -1 | 1) => void;
  /** This much of the window's top still answers to the pointer while the menu is open. */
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
