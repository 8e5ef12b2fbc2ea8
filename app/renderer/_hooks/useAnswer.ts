import { useCallback, useEffect, useRef, useState } from "react";
import { LatestRequest } from "../_helpers/LatestRequest.ts";

interface Answer<Value> {
  /** Missing until the answer is there. */
  value?: Value;
  error?: unknown;
}

/**
 * Asks for something that takes time, such as a version that only a program can tell. `key` says what the answer
 * depends on, for example the site's id. When it changes, the old answer is gone at once and a new one is asked for. An
 * answer that arrives late, for an earlier key or an earlier request, is ignored. Without a key, nothing is asked.
 */
export function useAnswer<Value>(
  key: string | undefined,
  ask: () => Promise<Value>,
): Answer<Value> & { askAgain: () => void } {
  const [answer, setAnswer] = useState<Answer<Value> & { key: string }>();
  const latest = useRef({ key, ask });
  const [requests] = useState(() => new LatestRequest());
  useEffect(() => {
    latest.current = { key, ask };
  });

  // The same for all keys, because callers may hold it for long.
  const askAgain = useCallback(() => {
    const isLatest = requests.begin();
    const { key, ask } = latest.current;
    if (key === undefined) return;
    const keep = (received: Answer<Value>) => {
      if (isLatest()) setAnswer({ ...received, key });
    };
    ask().then(
      (value) => keep({ value }),
      (error: unknown) => keep({ error }),
    );
  }, [requests]);

  useEffect(askAgain, [askAgain, key]);

  const { value, error } = answer !== undefined && answer.key === key ? answer : ({} as Answer<Value>);
  return { value, error, askAgain };
}
