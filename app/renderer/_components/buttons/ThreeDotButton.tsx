import { Ellipsis } from "lucide-react";
import { Icon } from "../Icon.tsx";
import { IconButton, type IconButtonProps } from "./IconButton.tsx";

interface ThreeDotButtonProps extends Omit<IconButtonProps, "icon"> {
  /** True while its menu is open. */
  active?: boolean;
}

export function ThreeDotButton({ active = false, ...button }: ThreeDotButtonProps) {
  return <IconButton icon={<Icon of={Ellipsis} />} aria-haspopup="menu" aria-expanded={active} {...button} />;
}
