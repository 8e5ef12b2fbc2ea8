/** What a question settles with that was not answered, so that nothing that builds on the answer runs. */
export function noAnswer(): Promise<never> {
  return new Promise(() => {});
}
