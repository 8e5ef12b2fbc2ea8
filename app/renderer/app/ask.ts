import { deferCode } from "../_helpers/firstScreen.ts";

const withQuestions = deferCode(() => import("./questions.ts"));

/** Shows or asks something. */
export function ask(choose: Parameters<typeof withQuestions>[0]): void {
  withQuestions(choose).catch(reportError);
}
