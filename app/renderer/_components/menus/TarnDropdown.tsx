import { ChevronDown } from "lucide-react";
import { cloneElement, type ReactElement, type ReactNode } from "react";
import { Button } from "../buttons/Button.tsx";
import { Icon } from "../Icon.tsx";
import styles from "./TarnDropdown.module.css";
import { useTriggeredMenu } from "./useTriggeredMenu.tsx";

interface TarnDropdownProps {
  /** Pass this id to `hideTooltip` to close the menu. */
  id?: string;
  items: readonly { label: ReactNode; onClick: () => void }[];
  /** The button that opens the menu, or the label for a default button. */
  children: ReactElement | string;
  /** Shown beside the label. */
  icon?: ReactNode;
  /** Moves the menu, in pixels: along the button, and away from it. */
  offset?: readonly [number, number];
  /** For tab bars: makes it look like the current tab. */
  active?: boolean;
}

/** A button with a menu of actions. */
export function TarnDropdown({ id, items, children, icon, offset, active }: TarnDropdownProps) {
  const { trigger, menu } = useTriggeredMenu({ items, offset, id });
  const button =
    typeof children === "string" ? (
      <Button id={id} leftIcon={icon} rightIcon={<Icon of={ChevronDown} />}>
        {children}
      </Button>
    ) : (
      children
    );
  return (
    <div className={styles.place} data-active={active}>
      {cloneElement(button, trigger)}
      {menu}
    </div>
  );
}
