import type { Site } from "../../../shared/models/Site.ts";
import { orvelLogger } from "../../../node/orvelLogger.ts";
import type { WpCliService } from "./WpCliService.ts";
import { findResource } from "../../../node/findResource.ts";

interface Options {
  wpCli: Pick<WpCliService, "run">;
  phpScriptPath?: string;
}

const logger = orvelLogger.child({ thread: "main", class: "WpAdminPasswordSetter" });

/** Sets passwords of WordPress users so that they sign in with exactly what was given. */
export class WpAdminPasswordSetter {
  readonly #wpCli: Options["wpCli"];
  readonly #phpScriptPath: string;

  constructor({ wpCli, phpScriptPath = findResource("set-wp-password.php") }: Options) {
    this.#wpCli = wpCli;
    this.#phpScriptPath = phpScriptPath;
  }

  async setPassword(site: Site, username: string, password: string): Promise<void> {
    logger.info("Setting WordPress admin password via eval-file");
    // Everyone on this machine can read command lines, so the password goes another way.
    const env = { ORVEL_WP_PASSWORD: encodeBase64(password) };
    await this.#wpCli.run(site, ["eval-file", this.#phpScriptPath, encodeBase64(username)], { env });
  }
}

/** Arguments and variables can't hold every letter on every system. */
export function encodeBase64(text: string): string {
  return Buffer.from(text, "utf8").toString("base64");
}
