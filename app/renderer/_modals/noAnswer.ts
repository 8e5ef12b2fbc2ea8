/** The result of a question that was not answered. It never resolves, so code that waits for the answer never runs. */
export function noAnswer(): Promise<never> {
  return new Promise(() => {});
}
