/** Milliseconds since the epoch, or a date. */
type Time = number | Date;
type MonthVariation = keyof typeof months;

const months = {
  mon: "Jan Feb Mar Apr May Jun Jul Aug Sep Oct Nov Dec".split(" "),
  mont: "Jan Feb Mar Apr May June July Aug Sept Oct Nov Dec".split(" "),
  month: "January February March April May June July August September October November December".split(" "),
};

/** Formats dates in the local time zone. */
export class DateUtils {
  /** Joins month, day and year, each in the chosen format. An empty format leaves out that part. */
  static format(
    time: Time,
    unit1: "m" | MonthVariation | "" = "m",
    unit2: "d" | "" = "d",
    unit3: "yyyy" | "yy" | "" = "yy",
    delimiter = "/",
  ): string {
    const date = new Date(time);
    const month = date.getMonth();
    const year = String(date.getFullYear());
    const parts = [
      unit1 === "m" ? month + 1 : unit1 && months[unit1][month],
      unit2 && date.getDate(),
      unit3 === "yy" ? year.slice(-2) : unit3 && year,
    ];
    return parts.filter(Boolean).join(delimiter);
  }

  static formatmdyy(time: Time): string {
    return DateUtils.format(time);
  }

  static formatMonthDay(time: Time, variation: MonthVariation = "mont"): string {
    return DateUtils.format(time, variation, "d", "", " ");
  }

  /** "Today", "Sept 1" for other days of this year, "12/1/19" for other years. */
  static formatAsTodayThisYearAndHistorical(time: Time): string {
    const date = new Date(time);
    const now = new Date();
    if (date.getFullYear() !== now.getFullYear()) return DateUtils.formatmdyy(date);
    return date.toDateString() === now.toDateString() ? "Today" : DateUtils.formatMonthDay(date);
  }

  static getMonthByIndex(index: number, variation: MonthVariation = "mont"): string | undefined {
    return months[variation][index];
  }

  /** Returns a text such as "Sep 1, 2024", or an empty text for an invalid date. */
  static formatShortMonthDayYear(time: Time | string | null | undefined): string {
    return formatInEnglish(time, { month: "short", day: "numeric", year: "numeric" });
  }

  /** Returns a text such as "1:09 PM", or an empty text for an invalid date. */
  static formatHourMinute(time: Time | string | null | undefined): string {
    return formatInEnglish(time, { hour: "numeric", minute: "2-digit" });
  }
}

function formatInEnglish(time: Time | string | null | undefined, options: Intl.DateTimeFormatOptions): string {
  const date = new Date(time ?? NaN);
  return Number.isNaN(date.getTime()) ? "" : date.toLocaleString("en-US", options);
}
