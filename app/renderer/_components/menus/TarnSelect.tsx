import { ChevronsUpDown } from "lucide-react";
import { useState } from "react";
import { Icon } from "../Icon.tsx";
import { MenuList } from "./MenuList.tsx";
import type { Rectangle } from "./placeMenu.ts";
import styles from "./TarnSelect.module.css";

interface TarnSelectProps {
  /** Key → label, shown in this order. */
  options: ReadonlyMap<string, string>;
  value: string;
  onChange: (key: string) => void;
  size?: "default" | "large";
  "aria-label": string;
}

export function TarnSelect({ options, value, onChange, size, "aria-label": label }: TarnSelectProps) {
  const [isOpen, setIsOpen] = useState(false);
  const [anchor, setAnchor] = useState<Rectangle>({ left: 0, top: 0, right: 0, bottom: 0 });
  const items = [...options].map(([key, text]) => ({
    key,
    label: text,
    type: "checkbox" as const,
    checked: key === value,
  }));

  return (
    <>
      <button
        type="button"
        className={styles.select}
        data-size={size}
        aria-label={`${label}: ${options.get(value) ?? ""}`}
        aria-haspopup="menu"
        aria-expanded={isOpen}
        onClick={(event) => {
          const { left, top, right, bottom } = event.currentTarget.getBoundingClientRect();
          setAnchor({ left, top: top - 4, right, bottom: bottom + 4 });
          setIsOpen(true);
        }}
      >
        <span>{options.get(value)}</span>
        <Icon of={ChevronsUpDown} />
      </button>
      <MenuList
        items={items}
        isOpen={isOpen}
        anchor={anchor}
        label={label}
        start="first"
        onClose={(item) => {
          setIsOpen(false);
          if (item) onChange(item.key);
        }}
      />
    </>
  );
}
