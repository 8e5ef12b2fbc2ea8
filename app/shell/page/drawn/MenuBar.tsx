/*
 * Draws the application's menu titles and the menu below the chosen one. Two states work
 * independently: `menu` says which menu is drawn and whether it is open, and `isActive` says
 * whether the bar holds the keyboard focus. The mouse sets only the first, the bar keys toggle the
 * second, and keys on a title can then set both. A chosen item is reported only after both have
 * been given up, so that its command meets the page's own focus.
 */
import { useEffect, useLayoutEffect, useRef, useState, type KeyboardEvent } from "react";
import { flushSync } from "react-dom";
import { Mark } from "../../../renderer/_components/Mark.tsx";
import { isMac } from "../../../renderer/_components/menus/accelerator.ts";
import { MenuList } from "../../../renderer/_components/menus/MenuList.tsx";
import type { Rectangle } from "../../../renderer/_components/menus/placeMenu.ts";
import { useBorrowedFocus } from "../../../renderer/_components/menus/useBorrowedFocus.ts";
import type { WireMenuItem } from "../../protocol.ts";
import styles from "./MenuBar.module.css";

interface MenuBarProps {
  items: readonly WireMenuItem[];
  /** Called once the focus is back in the page, because editing commands act on the focused element. */
  onChoose: (item: WireMenuItem) => void;
}

/**
 * Closing only sets `isOpen` to false. The index and the anchor stay, so `MenuList` remains
 * mounted in its place after it has closed.
 */
interface OpenMenu {
  index: number;
  isOpen: boolean;
  anchor: Rectangle;
  start: "none" | "first" | "last";
}

export function MenuBar({ items, onChoose }: MenuBarProps) {
  const titles = useRef<HTMLDivElement>(null);
  const [menu, setMenu] = useState<OpenMenu | null>(null);
  /** True while the menu bar has the keyboard focus. When the mouse is used, the focus stays in the page. */
  const [isActive, setIsActive] = useState(false);
  const isOpen = menu?.isOpen === true;
  // Undefined when newer `items` no longer reach the index; then no menu is drawn.
  const shown = menu && items[menu.index];

  // Relies on the titles being the only children of the bar, in the order of `items`.
  const titleAt = (index: number) => titles.current?.children[index] as HTMLElement | undefined;

  useBorrowedFocus(isActive);
  useLayoutEffect(() => {
    if (isActive) titles.current?.querySelector<HTMLElement>("[role=menuitem]")?.focus();
  }, [isActive]);

  // Give the focus back to the page before a click moves it elsewhere.
  useEffect(() => {
    if (!isActive) return;
    // `flushSync` applies the change before this handler returns, thus before the browser acts on
    // the press. When the window itself loses the focus, the target is no `Element` and counts as
    // outside.
    const leave = ({ target }: Event) => {
      const isInMenus = target instanceof Element && target.closest("[data-borrows-focus]") !== null;
      if (!isInMenus) flushSync(() => setIsActive(false));
    };
    window.addEventListener("pointerdown", leave, true);
    window.addEventListener("blur", leave);
    return () => {
      window.removeEventListener("pointerdown", leave, true);
      window.removeEventListener("blur", leave);
    };
  }, [isActive]);

  const open = (index: number, start: OpenMenu["start"]) => {
    const title = titleAt(index)?.getBoundingClientRect();
    if (!title) return;
    // Aligns the labels of the items with the title, and the menu with the edge of the bar.
    const anchor = { left: title.left - 6, top: 0, right: title.left, bottom: title.bottom + 4 };
    setMenu({ index, isOpen: true, anchor, start });
  };

  // Without an item, as when a menu is dismissed, `isActive` stays as it is and the keyboard can
  // go on along the bar. With one, `flushSync` completes the render before `onChoose` runs.
  const close = (item: WireMenuItem | null) => {
    flushSync(() => {
      setMenu((last) => last && { ...last, isOpen: false });
      if (item) setIsActive(false);
    });
    if (item) onChoose(item);
  };

  const step = (from: number, by: number) => {
    // Adding the length keeps the index from going negative. With three titles, a step of -1 from
    // 0 gives (0 - 1 + 3) % 3 = 2, the last one.
    const index = (from + by + items.length) % items.length;
    if (isActive) titleAt(index)?.focus();
    if (isOpen) open(index, "first");
  };

  useBarKeys(() => {
    if (isOpen || isActive) {
      close(null);
      setIsActive(false);
    } else if (items.length > 0) setIsActive(true);
  });

  const handleKey = (event: KeyboardEvent, index: number) => {
    // Combinations with these keys are left to shortcuts and to the browser.
    if (event.ctrlKey || event.altKey || event.metaKey) return;
    const letter = event.key.toLowerCase();
    // Finds the first title that begins with the key. Names of keys such as "home" are ruled out
    // below, where the length must be 1.
    const named = items.findIndex((item) => item.label?.toLowerCase().startsWith(letter));
    if (event.key === "ArrowRight") step(index, 1);
    else if (event.key === "ArrowLeft") step(index, -1);
    else if (event.key === "Escape" || event.key === "Tab") setIsActive(false);
    else if (["ArrowDown", "Enter", " "].includes(event.key)) open(index, "first");
    else if (event.key === "ArrowUp") open(index, "last");
    else if (letter.length === 1 && named >= 0) {
      titleAt(named)?.focus();
      open(named, "first");
    } else return;
    // Only keys that did something get here. The others returned above and keep their usual
    // effect.
    event.preventDefault();
    event.stopPropagation();
  };

  return (
    <header className={styles.bar}>
      <span className={`theme--dark ${styles.mark}`}>
        <Mark />
      </span>
      {items.length > 0 && (
        <div ref={titles} role="menubar" aria-label="Application menu" className={styles.titles} data-borrows-focus="">
          {items.map((item, index) => (
            <div
              key={index}
              role="menuitem"
              aria-haspopup="menu"
              aria-expanded={isOpen && menu.index === index}
              tabIndex={-1}
              className={styles.title}
              onMouseDown={(event) => {
                // Keeps the press from moving the focus out of the page, where an editing command
                // will need it.
                event.preventDefault();
                if (isOpen && menu.index === index) close(null);
                else open(index, "none");
              }}
              onPointerEnter={() => {
                // Moving along the bar switches menus only once one is open; otherwise the pointer
                // just passes over.
                if (isOpen && menu.index !== index) open(index, "none");
              }}
              onKeyDown={(event) => handleKey(event, index)}
            >
              {item.label}
            </div>
          ))}
        </div>
      )}
      {shown && (
        <MenuList
          key={menu.index}
          items={shown.submenu ?? []}
          isOpen={isOpen}
          anchor={menu.anchor}
          label={shown.label}
          start={menu.start}
          freeAbove="var(--size-menubar)"
          onClose={close}
          onStep={(by) => step(menu.index, by)}
        />
      )}
    </header>
  );
}

/** F10, or Alt pressed and released on its own, moves the focus to the menu bar and back. */
function useBarKeys(onToggle: () => void): void {
  // The window listeners below are added once and would keep the first `onToggle` with its
  // outdated state. They read the latest one from here instead.
  const toggle = useRef(onToggle);
  useEffect(() => {
    toggle.current = onToggle;
  });

  useEffect(() => {
    let isAltAlone = false;
    const press = (event: globalThis.KeyboardEvent) => {
      // Each key press sets this anew, so Alt followed by another key no longer counts as alone.
      // On a Mac it stays false and only F10 works.
      isAltAlone = !isMac && event.key === "Alt" && !event.ctrlKey && !event.shiftKey && !event.metaKey;
      if (event.key === "F10" && !event.shiftKey) act(event);
    };
    const release = (event: globalThis.KeyboardEvent) => {
      if (event.key === "Alt" && isAltAlone) act(event);
      isAltAlone = false;
    };
    // Alt held during a click, or while the window loses the focus, was not meant for the menu
    // bar.
    const forget = () => {
      isAltAlone = false;
    };
    const act = (event: Event) => {
      // Otherwise the browser opens its own menu.
      event.preventDefault();
      // A modal dialog makes the bar inert, so it can't take the focus. The browser's own menu
      // stays shut even then.
      if (!document.querySelector("dialog:modal")) toggle.current();
    };
    window.addEventListener("keydown", press, true);
    window.addEventListener("keyup", release, true);
    window.addEventListener("pointerdown", forget, true);
    window.addEventListener("blur", forget);
    return () => {
      window.removeEventListener("keydown", press, true);
      window.removeEventListener("keyup", release, true);
      window.removeEventListener("pointerdown", forget, true);
      window.removeEventListener("blur", forget);
    };
  }, []);
}
