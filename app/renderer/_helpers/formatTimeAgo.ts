const units = [
  ["year", 31_557_600],
  ["month", 2_629_800],
  ["day", 86_400],
  ["hour", 3600],
  ["minute", 60],
] as const;

/** Returns a text such as "2 hours ago", or an empty text if there is no valid date. */
export function formatTimeAgo(date: string | number | undefined, now = Date.now()): string {
  const seconds = (now - new Date(date ?? "").getTime()) / 1000;
  if (Number.isNaN(seconds)) return "";
  const unit = units.find(([, length]) => seconds >= length);
  return unit ? new Intl.RelativeTimeFormat("en").format(-Math.floor(seconds / unit[1]), unit[0]) : "just now";
}
