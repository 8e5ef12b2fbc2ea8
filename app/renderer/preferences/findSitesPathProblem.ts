/** Says why new sites can't be created in this folder, or returns undefined if they can. */
export function findSitesPathProblem(path: string, platform: string): string | undefined {
  if (platform === "darwin" && !/^\/(Users|Volumes)\/./.test(path)) {
    return "Sorry! You must provide a path in /Users or /Volumes.";
  }
  if (platform === "win32" && /^c:/i.test(path) && !path.startsWith("C:\\Users")) {
    return "Sorry! You must provide a path in C:\\Users or in another drive.";
  }
  if (platform === "win32" && path.startsWith("\\\\")) {
    return "Sorry! You can't use network drives as the default site path.";
  }
  return undefined;
}
