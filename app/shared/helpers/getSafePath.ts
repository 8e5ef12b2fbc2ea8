export interface ProfileJunction {
  /** The user's profile folder. */
  from: string;
  /** The folder that leads to it, named in plain ASCII. */
  to: string;
}

let junction: ProfileJunction | undefined;

/** Called once by the main process and each worker on Windows. Windows of the application show paths as they are. */
export function setProfileJunction(profileJunction: ProfileJunction | undefined): void {
  junction = profileJunction;
}

export function isAscii(text: string): boolean {
  return !/[\u0080-\uffff]/.test(text);
}

/**
 * The path that a service program can open. On Windows these are 32-bit programs, which fail on paths under a profile
 * whose name is not ASCII.
 */
export function getSafePath(longPath: string): string {
  if (!junction || isAscii(longPath)) return longPath;
  const path = longPath.replaceAll("/", "\\");
  const isInProfile = `${path}\\`.toLowerCase().startsWith(`${junction.from}\\`.toLowerCase());
  return isInProfile ? junction.to + path.slice(junction.from.length) : longPath;
}
