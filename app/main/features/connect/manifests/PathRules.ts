import { posix } from "node:path";
import picomatch from "picomatch";
import { listFolders } from "./listFolders.ts";

export interface PathRule {
  path: string;
  /** "relative" covers the path itself, "basename" every file or folder of that name, wherever it lies. */
  type: "basename" | "glob" | "relative";
}

/** Tells whether rules apply to paths below a site's public folder, as in `./wp-content/index.php` or `wp-content\index.php`. */
export class PathRules {
  readonly #basenames = new Set<string>();
  readonly #paths = new Set<string>();
  readonly #globs: ((path: string) => boolean)[] = [];

  constructor(rules: PathRule[]) {
    for (const rule of rules) this.addRule(rule);
  }

  addRule({ path, type }: PathRule): void {
    if (type === "basename") this.#basenames.add(path);
    else if (type === "relative") this.#paths.add(path);
    else this.#globs.push(picomatch(path));
  }

  /** Looks at the path alone: what lies in a folder that has a match need not have one. */
  hasMatch(relativePath: string): boolean {
    return this.#matches(normalize(relativePath));
  }

  /** Whether the path has a match, or a folder in which it lies. */
  covers(relativePath: string): boolean {
    return listFolders(normalize(relativePath)).some((path) => this.#matches(path));
  }

  #matches(path: string): boolean {
    return (
      this.#basenames.has(posix.basename(path)) || this.#paths.has(path) || this.#globs.some((matches) => matches(path))
    );
  }
}

const normalize = (path: string) => posix.normalize(path.replaceAll("\\", "/"));
