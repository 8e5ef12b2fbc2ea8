/** A browser that the user can choose for web pages. */
export interface InstalledBrowser {
  name: string;
  /** What starts it: a path or the name of a program, or the id of a package after `flatpak:` or `snap:`. */
  appId: string;
}
