const months = ["Jan", "Feb", "Mar", "Apr", "May", "June", "July", "Aug", "Sept", "Oct", "Nov", "Dec"];

export function formatSize(sizeBytes: number): string {
  const units = ["bytes", "kB", "MB", "GB", "TB"];
  let size = sizeBytes;
  while (size >= 999.5 && units.length > 1) {
    size /= 1000;
    units.shift();
  }
  const isShort = units[0] === "GB" || units[0] === "TB";
  return `${isShort && size < 9.95 ? size.toFixed(1) : Math.round(size)} ${units[0]}`;
}

export function formatDate(timeMs: number, now = new Date()): string {
  const date = new Date(timeMs);
  if (date.toDateString() === now.toDateString()) return "Today";
  const day = `${months[date.getMonth()]} ${date.getDate()}`;
  return date.getFullYear() === now.getFullYear() ? day : `${day}, ${date.getFullYear()}`;
}
