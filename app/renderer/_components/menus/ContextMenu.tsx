import { ThreeDotButton } from "../buttons/ThreeDotButton.tsx";
import { useTriggeredMenu, type TriggeredMenuItem } from "./useTriggeredMenu.tsx";

interface ContextMenuProps {
  items: readonly TriggeredMenuItem[];
  disabled?: boolean;
  id?: string;
  "aria-label"?: string;
}

/** A three-dot button with a menu of actions for the thing beside it. */
export function ContextMenu({ items, "aria-label": label = "More actions", ...button }: ContextMenuProps) {
  const { trigger, menu } = useTriggeredMenu({ items, label });
  return (
    <>
      <ThreeDotButton {...button} {...trigger} aria-label={label} />
      {menu}
    </>
  );
}
