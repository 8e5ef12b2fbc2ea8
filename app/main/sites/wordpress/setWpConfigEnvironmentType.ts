import { existsSync } from "node:fs";
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import type { Site } from "../../../shared/models/Site.ts";
import { orvelLogger } from "../../../node/orvelLogger.ts";
import { findWpConfig } from "./findWpConfig.ts";
import { helperWpCli as wpCli } from "./helperWpCli.ts";

const logger = orvelLogger.child({ thread: "main", class: "WordPressInstaller" });
const name = "WP_ENVIRONMENT_TYPE";

/** Tells WordPress that it runs on a developer's machine, unless the configuration says what it runs on. Never fails. */
export async function setWpConfigEnvironmentType(site: Site): Promise<void> {
  // A new site has its files before it has a configuration.
  const wpConfig = findWpConfig(site);
  if (!wpConfig || !existsSync(join(site.paths.webRoot, "wp-load.php"))) return;
  // Every start of a site waits for this, so WP-CLI is asked only where reading is not enough.
  const configured = findDefined(await readFile(wpConfig, "utf8").catch(() => ""));
  if (!configured && !(await wpCli.isInstalled(site))) return;
  const value = configured ?? (await wpCli.run(site, ["config", "get", name], { ignoreErrors: true }));
  if (value) {
    logger.info(`"${name}" already set to "${value}"`);
    return;
  }
  const output = await wpCli.run(site, ["config", "set", name, "local"], { ignoreErrors: true });
  if (output) logger.info(output);
}

function findDefined(code: string): string | undefined {
  const text = /'(?:[^'\\]|\\.)*'|"(?:[^"\\]|\\.)*"/;
  const comment = /\/\*[^]*?\*\/|(?:\/\/|#).*/;
  const active = code.replace(new RegExp(`(${text.source})|${comment.source}`, "g"), (_, kept?: string) => kept ?? "");
  return new RegExp(`\\bdefine\\s*\\(\\s*['"]${name}['"]\\s*,\\s*['"](\\w+)['"]`).exec(active)?.[1];
}
