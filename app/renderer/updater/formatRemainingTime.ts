export function formatRemainingTime(seconds: number): string {
  if (seconds < 60) return "< 1 minute";
  const minutes = Math.round(seconds / 60);
  return `${minutes} minute${minutes > 1 ? "s" : ""}`;
}
