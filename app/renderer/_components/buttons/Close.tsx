import { X } from "lucide-react";
import { Icon } from "../Icon.tsx";
import { IconButton, type IconButtonProps } from "./IconButton.tsx";

export function Close(button: Omit<IconButtonProps, "icon">) {
  return <IconButton icon={<Icon of={X} />} {...button} />;
}
