import { readFile, realpath, stat } from "node:fs/promises";
import { join } from "node:path";
import type { Site } from "../../shared/models/Site.ts";
import { replaceFile } from "../app/replaceFile.ts";
import { changeDomain } from "./wpConfigEdits.ts";

interface Options {
  site: Site;
  newDomain: string;
}

/** Moves the addresses in a site's `wp-config.php` to another domain. */
export class SearchReplacerWPConfigDomain {
  readonly site: Site;
  readonly newDomain: string;

  constructor({ site, newDomain }: Options) {
    this.site = site;
    this.newDomain = newDomain;
  }

  /** Gives the new content of the file. */
  async run(): Promise<string> {
    const path = await realpath(join(this.site.paths.webRoot, "wp-config.php"));
    const code = changeDomain(await readFile(path, "utf8"), this.newDomain);
    replaceFile(path, code, { mode: (await stat(path)).mode });
    return code;
  }
}
