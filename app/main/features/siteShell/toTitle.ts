/** Control characters could end a line of the script, or be commands to the terminal. */
export function toTitle(name: string): string {
  return name.replace(/\p{Cc}+/gu, " ");
}
