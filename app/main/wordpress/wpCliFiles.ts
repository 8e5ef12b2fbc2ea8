import { getSafePath } from "../../shared/helpers/getSafePath.ts";
import { joinPaths } from "../../shared/helpers/joinPaths.ts";
import { processContext } from "../../shared/processContext.ts";

/** A file or folder that ships with the application, by its place among them. */
export function findResource(...names: string[]): string {
  return joinPaths(getSafePath(processContext.shellPaths!.resourcesPath), ...names);
}

/** What WP-CLI consists of. */
export function findWpCliFiles(): Record<"phar" | "errorReporting" | "config", string> {
  const find = (name: string) => findResource("bin", "wp-cli", name);
  return {
    phar: find("wp-cli.phar"),
    /** PHP that says how errors are reported. */
    errorReporting: find("orvel-wpcli-error-reporting.php"),
    config: find("config.yaml"),
  };
}
