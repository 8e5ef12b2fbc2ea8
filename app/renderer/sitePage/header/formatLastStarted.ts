const months = ["Jan", "Feb", "Mar", "Apr", "May", "June", "July", "Aug", "Sept", "Oct", "Nov", "Dec"];

/** "Today", "Sept 1", or "12/1/19" in an earlier year. */
export function formatLastStarted(started: Date, now = new Date()): string {
  const [month, day, year] = [started.getMonth(), started.getDate(), started.getFullYear()];
  if (year !== now.getFullYear()) return `${month + 1}/${day}/${String(year).slice(-2)}`;
  return month === now.getMonth() && day === now.getDate() ? "Today" : `${months[month]} ${day}`;
}
