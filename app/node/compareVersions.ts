import { compare, parse } from "semver";

/** Compares versions such as `8.0.16+6`, with build numbers. Positive if the first is newer. Throws if invalid. */
export function compareVersionWithBuild(first: string, second: string): number {
  const build = (version: string) => Number(version.split("+")[1] ?? 0);
  return compare(first, second) || build(first) - build(second);
}

/** Whether two versions are equal apart from their patch numbers. */
export function isCloseVersionMatch(first: string, second: string): boolean {
  const [line, otherLine] = [first, second].map((version) => {
    const { major, minor, prerelease } = parse(version, {}, true);
    return [major, minor, ...prerelease].join(".");
  });
  return line === otherLine;
}
