import { findResource } from "../../../node/findResource.ts";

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
