/**
 * Like `Promise.all`, but a failure waits for the others too. Otherwise they would still be writing when the caller
 * removes what they have made.
 */
export async function waitForAll<Results extends readonly unknown[]>(
  tasks: Results,
): Promise<{ -readonly [Key in keyof Results]: Awaited<Results[Key]> }> {
  await Promise.allSettled(tasks);
  return await Promise.all(tasks);
}
