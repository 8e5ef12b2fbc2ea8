import type { Site } from "../../../shared/models/Site.ts";
import type { Protocol } from "./addressForms.ts";
import { editWpConfig } from "../wordpress/editWpConfig.ts";
import { findWpConfig } from "../wordpress/findWpConfig.ts";
import { changeDomain } from "../wordpress/wpConfigEdits.ts";

interface Options {
  site: Site;
  newDomain: string;
  /** Of all addresses afterwards. Without it each keeps its own. */
  desiredProtocol?: Protocol;
}

/** Moves the addresses in a site's `wp-config.php` to another domain. */
export class SearchReplacerWPConfigDomain {
  readonly site: Site;
  readonly newDomain: string;
  readonly desiredProtocol: Protocol | undefined;

  constructor({ site, newDomain, desiredProtocol }: Options) {
    this.site = site;
    this.newDomain = newDomain;
    this.desiredProtocol = desiredProtocol;
  }

  /** Gives the new content of the file. */
  async run(): Promise<string> {
    const path = findWpConfig(this.site);
    if (!path) throw new Error(`The site "${this.site.name}" has no wp-config.php.`);
    return await editWpConfig(path, (code) => changeDomain(code, this.newDomain, this.desiredProtocol));
  }
}
