import { loadAfterFirstScreen } from "../_helpers/firstScreen.ts";

const loadQuestions = loadAfterFirstScreen(() => import("./questions.ts"));

/** Shows or asks something, in the order of the calls. */
export function ask(choose: (questions: Awaited<ReturnType<typeof loadQuestions>>) => unknown): void {
  loadQuestions().then(choose).catch(reportError);
}
