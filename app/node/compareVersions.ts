import { compare, parse } from "semver";

/** Orders versions with build numbers, such as `8.0.16+6`: positive when the first is newer. Throws for other texts. */
export function compareVersionWithBuild(first: string, second: string): number {
  const build = (version: string) => Number(version.split("+")[1] ?? 0);
  return compare(first, second) || build(first) - build(second);
}

/** Whether two versions differ in their patch number at most. */
export function isCloseVersionMatch(first: string, second: string): boolean {
  const [line, otherLine] = [first, second].map((version) => {
    const { major, minor, prerelease } = parse(version, {}, true);
    return [major, minor, ...prerelease].join(".");
  });
  return line === otherLine;
}
