/** The name itself, or with the first number that makes it free. */
export function findFreeName(name: string, isFree: (name: string) => boolean, firstNumber = 1): string {
  if (isFree(name)) return name;
  let number = firstNumber;
  while (!isFree(`${name}-${number}`)) number++;
  return `${name}-${number}`;
}
