import { useState, type ReactNode } from "react";

interface HeldProps<T> {
  start: T;
  children: (value: T, change: (value: T) => void) => ReactNode;
}

/** Holds the value of a control in an example, as a screen would. */
export function Held<T>({ start, children }: HeldProps<T>) {
  const [value, setValue] = useState(start);
  return children(value, setValue);
}
