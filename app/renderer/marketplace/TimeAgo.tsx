import { useEffect, useState } from "react";
import { formatTimeAgo } from "../_helpers/formatTimeAgo.ts";

const MINUTE_MS = 60_000;

/** How long ago something was. Keeps itself current. */
export function TimeAgo({ date }: { date: string }) {
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    const timer = setInterval(() => setNow(Date.now()), MINUTE_MS);
    return () => clearInterval(timer);
  }, []);
  return <time dateTime={date}>{formatTimeAgo(date, now)}</time>;
}
