import { ThreeDotButton } from "../buttons/ThreeDotButton.tsx";
import { useTriggeredMenu, type TriggeredMenuItem } from "./useTriggeredMenu.tsx";

interface ContextMenuProps {
  items: readonly TriggeredMenuItem[];
  disabled?: boolean;
  id?: string;
  "aria-label"?: string;
}

/** Three dots that open what can be done with the thing beside them. */
export function ContextMenu({ items, "aria-label": label = "More actions", ...button }: ContextMenuProps) {
  const { trigger, menu } = useTriggeredMenu({ items, label });
  return (
    <>
      <ThreeDotButton {...button} {...trigger} aria-label={label} />
      {menu}
    </>
  );
}
