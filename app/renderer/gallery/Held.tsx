import { useState, type ReactNode } from "react";

interface HeldProps<T> {
  start: T;
  children: (value: T, change: (value: T) => void) => ReactNode;
}

/** Keeps the value of a control in an example, as its screen would. */
export function Held<T>({ start, children }: HeldProps<T>) {
  const [value, setValue] = useState(start);
  return children(value, setValue);
}
