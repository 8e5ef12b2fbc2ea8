/*
 * Formats one timestamp twice, as a date and below it as a smaller, dimmed time. An undefined
 * timestamp goes to both formatters as it is.
 */
import { DateUtils } from "../../shared/helpers/DateUtils.ts";
import { TextBase } from "../_components/text/TextBase.tsx";

/** When a backup was made, on two lines. */
export function BackupTime({ timestamp }: { timestamp: string | undefined }) {
  return (
    <div>
      <p>{DateUtils.formatShortMonthDayYear(timestamp)}</p>
      <TextBase tag="p" size="small" dimmed>
        {DateUtils.formatHourMinute(timestamp)}
      </TextBase>
    </div>
  );
}
