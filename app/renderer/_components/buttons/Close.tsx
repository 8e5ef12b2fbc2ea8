import { X } from "lucide-react";
import { IconButton, type IconButtonProps } from "./IconButton.tsx";

export function Close(button: Omit<IconButtonProps, "icon">) {
  return <IconButton icon={X} {...button} />;
}
