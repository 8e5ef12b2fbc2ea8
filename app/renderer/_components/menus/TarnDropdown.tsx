import { ChevronDown } from "lucide-react";
import { cloneElement, type ReactElement, type ReactNode } from "react";
import { Button } from "../buttons/Button.tsx";
import { Icon } from "../Icon.tsx";
import styles from "./TarnDropdown.module.css";
import { useTriggeredMenu } from "./useTriggeredMenu.tsx";

interface TarnDropdownProps {
  /** What `hideTooltip` closes it by. */
  id?: string;
  items: readonly { label: ReactNode; onClick: () => void }[];
  /** The button that opens it, or the words on a button of its own. */
  children: ReactElement | string;
  /** Beside the words. */
  icon?: ReactNode;
  /** Of the menu, in pixels: along the button and away from it. */
  offset?: readonly [number, number];
  /** In a tab bar: looks like the tab that is shown. */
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
