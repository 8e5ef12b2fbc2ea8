import { useEffect, useState, type MouseEvent, type ReactNode } from "react";
import { flushSync } from "react-dom";
import type { MenuListItem, MenuStart } from "./MenuLevel.tsx";
import { MenuList } from "./MenuList.tsx";
import { anchorAt, type Rectangle } from "./placeMenu.ts";

export interface TriggeredMenuItem extends Omit<MenuListItem, "accelerator"> {
  onClick?: () => void;
  submenu?: readonly TriggeredMenuItem[];
}

interface TriggeredMenuOptions {
  items: readonly TriggeredMenuItem[];
  label?: string | undefined;
  /** In pixels: along the trigger, and away from it. */
  offset?: readonly [number, number] | undefined;
  /** Lets `hideTooltip` close the menu. */
  id?: string | undefined;
}

const openMenus = new Map<string, () => void>();

/** Closes the menu whose trigger has this id. For new screens: today's menus close by themselves. */
export function hideTooltip(id: string): void {
  openMenus.get(id)?.();
}

/** Adds a menu to a button. Returns props for the button, and the menu to render beside it. */
export function useTriggeredMenu({ items, label, offset, id }: TriggeredMenuOptions) {
  const [place, setPlace] = useState<{ anchor: Rectangle; start: MenuStart } | null>(null);
  const [isOpen, setIsOpen] = useState(false);

  useEffect(() => {
    if (id === undefined || !isOpen) return;
    openMenus.set(id, () => setIsOpen(false));
    return () => void openMenus.delete(id);
  }, [id, isOpen]);

  const close = (item: TriggeredMenuItem | null) => {
    // Close the menu first, so that the focus is back in its old place when the item's action runs.
    flushSync(() => setIsOpen(false));
    item?.onClick?.();
  };

  const trigger = {
    "aria-haspopup": "menu" as const,
    "aria-expanded": isOpen,
    onClick: (event: MouseEvent<HTMLElement>) => {
      if (items.length === 0) return;
      setPlace({ anchor: anchorAt(event.currentTarget, offset), start: event.detail === 0 ? "first" : "none" });
      setIsOpen(true);
    },
  };
  const menu: ReactNode = place && (
    <MenuList items={items} isOpen={isOpen} anchor={place.anchor} start={place.start} label={label} onClose={close} />
  );
  return { trigger, menu };
}
