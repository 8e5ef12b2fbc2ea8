import { rm } from "node:fs/promises";
import { join } from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import type { Logger } from "../../../shared/logging.ts";

const maxAttempts = 10;

/** Never fails. On Windows, the file of a program that has just ended can stay locked for a while. */
export async function removePackage(path: string, logger: Logger): Promise<void> {
  for (let attempt = 1; ; attempt++) {
    try {
      logger.debug(`Trashing ${path} - Attempt number: ${attempt}`);
      // Goes first: if the application quits halfway, the rest is no longer taken for a service.
      await rm(join(path, "package.json"), { force: true });
      await rm(path, { recursive: true, force: true });
      logger.debug(`Trashed ${path}`);
      return;
    } catch (error) {
      if (attempt === maxAttempts) {
        logger.error(`Could not trash ${path}`, { error });
        return;
      }
      await delay(1000 * 2 ** (attempt - 1));
    }
  }
}
