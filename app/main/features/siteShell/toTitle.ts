/** Control characters would end the line of a script, and mean commands to a terminal. */
export function toTitle(name: string): string {
  return name.replace(/\p{Cc}+/gu, " ");
}
