import { useState } from "react";

/**
 * A stored value that the user can change. What they choose is shown at once, until the stored value changes. Then that
 * is shown, wherever the change came from.
 */
export function useFollowed<Value>(stored: Value): [Value, (value: Value) => void] {
  const [shown, setShown] = useState({ stored, value: stored });
  const isCurrent = Object.is(shown.stored, stored);
  if (!isCurrent) setShown({ stored, value: stored });
  return [isCurrent ? shown.value : stored, (value) => setShown({ stored, value })];
}
