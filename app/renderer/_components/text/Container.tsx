import { cloneElement, type ReactElement, type ReactNode } from "react";

interface ContainerProps {
  /** For example a tooltip, which then belongs to the children; without one they stand alone. */
  element?: ReactElement | undefined;
  children: ReactNode;
}

/** Wraps its children in an element that somebody else made. */
export function Container({ element, children }: ContainerProps) {
  return element ? cloneElement(element, undefined, children) : children;
}
