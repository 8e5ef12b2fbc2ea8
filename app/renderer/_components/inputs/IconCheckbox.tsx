import type { ReactNode } from "react";
import { IconButton } from "../buttons/IconButton.tsx";

interface IconCheckboxProps {
  icon: ReactNode;
  /** A click only calls `onChange`. The parent has to update this. */
  checked: boolean;
  onChange: (checked: boolean) => void;
  disabled?: boolean;
  id?: string;
  "aria-label": string;
}

/** An icon that can be on or off, for toolbars. */
export function IconCheckbox({ checked, onChange, ...button }: IconCheckboxProps) {
  return <IconButton {...button} role="checkbox" aria-checked={checked} onClick={() => onChange(!checked)} />;
}
