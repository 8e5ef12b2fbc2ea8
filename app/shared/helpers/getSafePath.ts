export interface ProfileJunction {
  /** The user's profile folder. */
  from: string;
  /** The junction to that folder, with a plain ASCII name. */
  to: string;
}

let junction: ProfileJunction | undefined;

/** Called once by the main process and each worker. Windows don't call it, so they show the original paths. */
export function setProfileJunction(profileJunction: ProfileJunction | undefined): void {
  junction = profileJunction;
}

export function isAscii(text: string): boolean {
  return !/[\u0080-\uffff]/.test(text);
}

/**
 * Returns a path that a service's program can open. On Windows, these are 32-bit programs, which fail if the name of
 * the user's profile folder is not ASCII.
 */
export function getSafePath(longPath: string): string {
  if (!junction || isAscii(longPath)) return longPath;
  const path = longPath.replaceAll("/", "\\");
  const isInProfile = `${path}\\`.toLowerCase().startsWith(`${junction.from}\\`.toLowerCase());
  return isInProfile ? junction.to + path.slice(junction.from.length) : longPath;
}
