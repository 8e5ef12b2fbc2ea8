import { formatTimeAgo } from "../_helpers/formatTimeAgo.ts";
import { useNow } from "../_hooks/useNow.ts";

/** How long ago something was. Keeps itself current. */
export function TimeAgo({ date }: { date: string }) {
  return <time dateTime={date}>{formatTimeAgo(date, useNow())}</time>;
}
