import type { ReactNode } from "react";
import { IconButton } from "../buttons/IconButton.tsx";

interface IconCheckboxProps {
  icon: ReactNode;
  /** Stays what it is until the owner changes it, whatever `onChange` said. */
  checked: boolean;
  onChange: (checked: boolean) => void;
  disabled?: boolean;
  id?: string;
  "aria-label": string;
}

/** A picture that is on or off, for the switches of a toolbar. */
export function IconCheckbox({ checked, onChange, ...button }: IconCheckboxProps) {
  return <IconButton {...button} role="checkbox" aria-checked={checked} onClick={() => onChange(!checked)} />;
}
