import { cloneElement, type ReactElement, type ReactNode } from "react";

interface ContainerProps {
  /** For example a tooltip. Without it, only the children are rendered. */
  element?: ReactElement | undefined;
  children: ReactNode;
}

/** Wraps its children in an element that the caller provides. */
export function Container({ element, children }: ContainerProps) {
  return element ? cloneElement(element, undefined, children) : children;
}
