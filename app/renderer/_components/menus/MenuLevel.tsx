/*
 * Draws one menu as a popover list, and draws itself again inside the item whose submenu is open,
 * so a deep menu is a chain of nested levels. Each level keeps its own open submenu and hover
 * timer, and the focus doubles as the highlight for both keyboard and pointer. A chosen item goes
 * to the same onChoose from any depth, while onLeave ends one level: a submenu gives the focus
 * back to its parent item, and the first level leaves the closing to its caller.
 */
import { Check, ChevronRight } from "lucide-react";
import {
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
  type KeyboardEvent,
  type ReactNode,
  type RefObject,
} from "react";
import { Icon } from "../Icon.tsx";
import { formatAccelerator } from "./accelerator.ts";
import styles from "./menus.module.css";
import type { Rectangle } from "./placeMenu.ts";
import { useMenuPlace } from "./useMenuPlace.ts";

export interface MenuListItem {
  type?: "normal" | "separator" | "checkbox";
  label?: ReactNode;
  /** Shown at the right, formatted for this operating system. */
  accelerator?: string;
  /**
   * Only false disables an item; leaving it out means enabled.
   */
  enabled?: boolean;
  /**
   * Has an effect only on items of type "checkbox".
   */
  checked?: boolean;
  color?: "red" | "none";
}

/** The item that gets the focus when the menu opens: none for the pointer, the first or last for the keyboard. */
export type MenuStart = "none" | "first" | "last";

/**
 * Refers to the caller's own item type, so that onChoose returns the caller's items with any extra
 * fields they carry.
 */
export type Nested<Item> = MenuListItem & { submenu?: readonly Item[] };

interface MenuLevelProps<Item> {
  ref?: RefObject<HTMLUListElement | null>;
  items: readonly Item[];
  isOpen: boolean;
  anchor: Rectangle;
  /**
   * The first level is "below" and submenus are "beside". This also decides whether the list takes
   * the focus on opening and what ArrowLeft does.
   */
  side: "below" | "beside";
  label: string | undefined;
  start: MenuStart;
  onChoose: (item: Item) => void;
  onLeave: () => void;
  /**
   * Called for ArrowRight on an item without a submenu, at any depth, and for ArrowLeft on the
   * first level.
   */
  onStep?: ((step: -1 | 1) => void) | undefined;
  /**
   * Lets a submenu tell its parent that the pointer has arrived, so that the parent drops its
   * pending timer.
   */
  onEnter?: () => void;
}

/** One menu and its open submenu. */
export function MenuLevel<Item extends Nested<Item>>(props: MenuLevelProps<Item>) {
  const { items, isOpen, anchor, side, label, start, onChoose, onLeave, onStep, onEnter } = props;
  const ownRef = useRef<HTMLUListElement>(null);
  const list = props.ref ?? ownRef;
  const [submenu, setSubmenu] = useState<{ index: number; anchor: Rectangle; start: MenuStart } | null>(null);
  const waiting = useRef<ReturnType<typeof setTimeout>>(undefined);

  useMenuPlace(list, isOpen, anchor, side);

  // A first level opened by pointer focuses the list itself, so that keys reach handleKey with no
  // item highlighted. A submenu opened by pointer leaves the focus on its parent item. The effect
  // also runs when start changes, which moves the focus into a submenu that is already open.
  useLayoutEffect(() => {
    if (!isOpen) return;
    const entries = enabledEntries(list.current);
    if (start !== "none") entries.at(start === "first" ? 0 : -1)?.focus();
    else if (side === "below") list.current?.focus();
  }, [isOpen, start, side, list]);

  // A timer that is still running must not set state after the menu is gone.
  useEffect(() => () => clearTimeout(waiting.current), []);

  // Cancels the hover timer first; otherwise a pending one could close or replace the submenu that
  // is opened here.
  const openSubmenu = (index: number, element: Element, marked: MenuStart) => {
    clearTimeout(waiting.current);
    const { left, top, right, bottom } = element.getBoundingClientRect();
    // Includes the menu's padding, so that the first row of the submenu lines up with the item.
    const around = { left: left - 4, top: top - 4, right: right + 4, bottom };
    // Hovering over an item whose submenu is already open keeps the state object, so nothing is
    // rendered again. A keyboard start replaces it, so that the submenu's layout effect sees the
    // new start.
    setSubmenu((shown) =>
      shown?.index === index && marked === "none" ? shown : { index, anchor: around, start: marked },
    );
  };

  const press = (item: Item, index: number, element: Element, marked: MenuStart) => {
    if (!isEnabled(item)) return;
    if (item.submenu) openSubmenu(index, element, marked);
    else onChoose(item);
  };

  // Submenus lie inside the parent's list in the DOM, so without stopPropagation each level above
  // would handle the same key again.
  const handleKey = (event: KeyboardEvent) => {
    event.stopPropagation();
    if (event.ctrlKey || event.altKey || event.metaKey) return;
    event.preventDefault();
    const all = enabledEntries(list.current);
    const current = all.indexOf(document.activeElement as HTMLElement);
    // Wraps at both ends. With four entries, ArrowDown on the last asks for 4 % 4 = 0, the first,
    // and -1 stays -1, which at() reads as the last. If there are no entries, nothing is focused.
    const mark = (index: number) => all.at(index % all.length)?.focus();
    const isParent = all[current]?.ariaHasPopup === "menu";

    switch (event.key) {
      case "ArrowDown":
        return mark(current + 1);
      case "ArrowUp":
        // Covers both the first entry, 0, and no focused entry, -1: either way the last one is
        // next.
        return mark(current <= 0 ? -1 : current - 1);
      case "Home":
        return mark(0);
      case "End":
        return mark(-1);
      case "Enter":
      case " ":
        // A click made by code has the detail 0, which the item's click handler takes as a sign of
        // the keyboard, so a submenu opens with its first entry focused.
        return all[current]?.click();
      case "ArrowRight":
        return isParent ? all[current]?.click() : onStep?.(1);
      case "ArrowLeft":
        return side === "beside" ? onLeave() : onStep?.(-1);
      case "Escape":
      case "Tab":
        return onLeave();
      default: {
        const letter = event.key.toLowerCase();
        // Starts after the current entry and ends with it, so pressing the same letter again steps
        // through the entries that begin with it.
        const next = [...all.slice(current + 1), ...all.slice(0, current + 1)].find((entry) =>
          entry.textContent.trim().toLowerCase().startsWith(letter),
        );
        // Named keys such as "Shift" are longer than one character and are ignored here.
        if (letter.length === 1) next?.focus();
      }
    }
  };

  // The pointer may cross other items on its way to the open submenu, so submenus open and close after a delay.
  const point = (item: Item, index: number, element: HTMLElement) => {
    // Pointer moves fire constantly. Once the item has the focus, further moves must not restart
    // the timer, or the submenu would not open until the pointer rested.
    if (document.activeElement === element) return;
    // A disabled item cannot be highlighted, so the list takes the focus and the previous item
    // loses it.
    (isEnabled(item) ? element : list.current)?.focus({ preventScroll: true });
    clearTimeout(waiting.current);
    waiting.current = setTimeout(() => {
      if (item.submenu && isEnabled(item)) openSubmenu(index, element, "none");
      else setSubmenu(null);
    }, 150);
  };

  return (
    <ul
      ref={list}
      role="menu"
      aria-label={label}
      tabIndex={-1}
      popover="manual"
      className={styles.menu}
      data-borrows-focus=""
      onKeyDown={handleKey}
      onMouseDown={(event) => event.preventDefault()}
      // Clicks bubble up to the component that renders the menu, for example a row that can be clicked itself.
      onClick={(event) => event.stopPropagation()}
      onContextMenu={(event) => {
        // Keeps a right click in the menu from opening the browser's context menu or one that
        // belongs to an element around it.
        event.preventDefault();
        event.stopPropagation();
      }}
      onPointerEnter={onEnter}
    >
      {items.map((item, index) => {
        if (item.type === "separator") {
          return isNeeded(items, index) && <li key={index} role="separator" className={styles.separator} />;
        }
        const isExpanded = submenu?.index === index;
        return (
          <li key={index} role="none">
            <div
              role={item.type === "checkbox" ? "menuitemcheckbox" : "menuitem"}
              aria-checked={item.type === "checkbox" ? item.checked === true : undefined}
              aria-disabled={!isEnabled(item)}
              aria-haspopup={item.submenu && "menu"}
              aria-expanded={item.submenu && isExpanded}
              tabIndex={-1}
              className={styles.item}
              data-color={item.color}
              onClick={(event) => press(item, index, event.currentTarget, event.detail === 0 ? "first" : "none")}
              onPointerMove={(event) => point(item, index, event.currentTarget)}
              onPointerLeave={(event) => {
                // Removes the highlight but keeps the focus in the menu, so that keys still work.
                // If the focus has already moved on, for example into the submenu, it stays there.
                if (document.activeElement === event.currentTarget) list.current?.focus({ preventScroll: true });
              }}
            >
              <span className={styles.label}>{item.label}</span>
              {item.accelerator && <span className={styles.shortcut}>{formatAccelerator(item.accelerator)}</span>}
              {item.type === "checkbox" && item.checked && <Icon of={Check} />}
              {item.submenu && <Icon of={ChevronRight} />}
            </div>
            {isExpanded && item.submenu && (
              <MenuLevel
                items={item.submenu}
                isOpen={isOpen}
                anchor={submenu.anchor}
                side="beside"
                label={typeof item.label === "string" ? item.label : undefined}
                start={submenu.start}
                onChoose={onChoose}
                onLeave={() => {
                  // The focus goes back to the parent item before the submenu is removed, since
                  // removing a focused element would lose the focus and with it the keyboard.
                  const entries = enabledEntries(list.current);
                  entries.find((entry) => entry.ariaExpanded === "true")?.focus();
                  setSubmenu(null);
                }}
                onStep={onStep}
                onEnter={() => clearTimeout(waiting.current)}
              />
            )}
          </li>
        );
      })}
    </ul>
  );
}

/**
 * Takes only the entries directly in this list. The child selectors leave out those of an open
 * submenu, which is nested in the same list.
 */
function enabledEntries(list: HTMLElement | null): HTMLElement[] {
  return [...(list?.querySelectorAll<HTMLElement>(":scope > li > [role^=menuitem]:not([aria-disabled=true])") ?? [])];
}

/**
 * An item with an empty submenu counts as disabled, as there would be nothing to show. Without a
 * submenu the length is undefined, which passes.
 */
function isEnabled(item: Nested<unknown>): boolean {
  return item.enabled !== false && item.submenu?.length !== 0;
}

/** Shows a separator only between two items: not at the start or end, and not after another separator. */
function isNeeded(items: readonly MenuListItem[], index: number): boolean {
  // For A, separator, separator, B, the first separator is shown because A precedes it and B
  // follows; the second is dropped because a separator precedes it.
  return (
    items[index - 1] !== undefined &&
    items[index - 1]?.type !== "separator" &&
    items.slice(index).some((item) => item.type !== "separator")
  );
}
