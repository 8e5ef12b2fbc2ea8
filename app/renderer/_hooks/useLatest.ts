import { useLayoutEffect, useRef, type RefObject } from "react";

/** The value of the last render, for callbacks that are registered only once. */
export function useLatest<Value>(value: Value): Readonly<RefObject<Value>> {
  const latest = useRef(value);
  useLayoutEffect(() => {
    latest.current = value;
  });
  return latest;
}
