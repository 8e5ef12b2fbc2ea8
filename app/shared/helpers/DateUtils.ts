/** Milliseconds since the epoch, or a date. */
type Time = number | Date;
type MonthVariation = keyof typeof months;

const months = {
  mon: "Jan Feb Mar Apr May Jun Jul Aug Sep Oct Nov Dec".split(" "),
  mont: "Jan Feb Mar Apr May June July Aug Sept Oct Nov Dec".split(" "),
  month: "January February March April May June July August September October November December".split(" "),
};

/** Writes dates in the local time zone. */
export class DateUtils {
  /** Joins month, day and year, each in the chosen form. An empty form leaves its part out. */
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

  /** As in "Sep 1, 2024"; empty for what is no date. */
  static formatShortMonthDayYear(time: Time | string | null | undefined): string {
    return formatInEnglish(time, { month: "short", day: "numeric", year: "numeric" });
  }

  /** As in "1:09 PM"; empty for what is no date. */
  static formatHourMinute(time: Time | string | null | undefined): string {
    return formatInEnglish(time, { hour: "numeric", minute: "2-digit" });
  }
}

function formatInEnglish(time: Time | string | null | undefined, options: Intl.DateTimeFormatOptions): string {
  const date = new Date(time ?? NaN);
  return Number.isNaN(date.getTime()) ? "" : date.toLocaleString("en-US", options);
}
