import { useState } from "react";

/** Returns the key once the site is idle. It then stays, so that what is shown doesn't go and come back with each start. */
export function useIdle(key: string | undefined, isBusy: boolean): string | undefined {
  const [idleKey, setIdleKey] = useState<string>();
  if (key !== idleKey && !isBusy) setIdleKey(key);
  return key === idleKey ? key : undefined;
}
