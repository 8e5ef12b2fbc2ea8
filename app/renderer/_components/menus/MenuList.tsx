import { useEffect, useLayoutEffect, useRef, type CSSProperties } from "react";
import { usePresence } from "../usePresence.ts";
import { MenuLevel, type MenuStart, type Nested } from "./MenuLevel.tsx";
import styles from "./menus.module.css";
import type { Rectangle } from "./placeMenu.ts";
import { useBorrowedFocus } from "./useBorrowedFocus.ts";

interface MenuListProps<Item extends Nested<Item>> {
  items: readonly Item[];
  isOpen: boolean;
  /** What the menu belongs to, in window coordinates; a point for a context menu. The menu is at least as wide. */
  anchor: Rectangle;
  /** Names the menu for screen readers. */
  label?: string;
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

  useEffect(() => {
    if (!isOpen) return;
    const dismiss = () => onClose(null);
    window.addEventListener("blur", dismiss);
    window.addEventListener("resize", dismiss);
    return () => {
      window.removeEventListener("blur", dismiss);
      window.removeEventListener("resize", dismiss);
    };
  }, [isOpen, onClose]);

  if (!isPresent) return null;
  return (
    <>
      <Ground isOpen={isOpen} freeAbove={freeAbove} onPress={() => onClose(null)} />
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

interface GroundProps {
  isOpen: boolean;
  freeAbove: string | undefined;
  onPress: () => void;
}

/** Takes the presses outside the menu, so that the one that closes it does nothing else. Must stand before the menu. */
function Ground({ isOpen, freeAbove, onPress }: GroundProps) {
  const ground = useRef<HTMLDivElement>(null);
  useBorrowedFocus(isOpen);
  useLayoutEffect(() => {
    ground.current?.togglePopover(isOpen);
  }, [isOpen]);
  return (
    <div
      ref={ground}
      popover="manual"
      className={styles.ground}
      style={{ "--free-above": freeAbove } as CSSProperties}
      onMouseDown={(event) => {
        event.preventDefault();
        onPress();
      }}
    />
  );
}
