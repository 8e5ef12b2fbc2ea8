import type { Logger } from "../../../shared/logging.ts";
import type { PlatformFloor } from "../PlatformFloor.ts";

export type DeepLinkHandler = (url: string, parsedUrl: URL, query: URLSearchParams) => unknown;

interface DeepLinkRoute {
  /** As it was registered. */
  pattern: string;
  expression: RegExp;
  handler: DeepLinkHandler;
  description: string;
  priority: number;
}

/** Passes links with the application's URL scheme, which other programs open, to the registered handlers. */
export class DeepLinkService {
  readonly #logger: Logger;
  readonly #routes = new Map<string, DeepLinkRoute>();

  constructor({ orvelLogger }: Pick<PlatformFloor, "orvelLogger">) {
    this.#logger = orvelLogger.child({ thread: "main", class: "DeepLinkService" });
  }

  /**
   * A regular expression may match any part of the link. A string must match the whole link; `*` in it matches
   * anything, and case is ignored. Routes with a lower priority number are tried first.
   */
  registerRoute(
    name: string,
    pattern: RegExp | string,
    handler: DeepLinkHandler,
    description: string,
    priority = 10,
  ): void {
    if (priority < 0) throw new Error("Priority must be non-negative");
    const expression = typeof pattern === "string" ? toExpression(pattern) : pattern;
    if (this.#routes.has(name)) {
      this.#logger.warn(`Deep link route '${name}' is already registered. Overwriting.`);
    }
    this.#routes.set(name, { pattern: String(pattern), expression, handler, description, priority });
    this.#logger.debug(`Registered deep link route: ${name}`, { pattern: String(pattern), description });
  }

  /** Returns false if there was no such route. */
  unregisterRoute(name: string): boolean {
    const wasRegistered = this.#routes.delete(name);
    if (wasRegistered) this.#logger.debug(`Unregistered deep link route: ${name}`);
    return wasRegistered;
  }

  getRoutes(): { name: string; pattern: string; description: string; priority: number }[] {
    return [...this.#routes].map(([name, { pattern, description, priority }]) => ({
      name,
      pattern,
      description,
      priority,
    }));
  }

  /** Returns whether a route matched the link and its handler succeeded. Rejects if the link is not a valid URL. */
  async handleUrl(url: string): Promise<boolean> {
    const parsedUrl = URL.parse(url);
    // The parser's own error contains the link. Its query may include the key to an account, and errors are logged.
    if (!parsedUrl) throw new TypeError("Invalid URL");
    const { protocol, pathname, searchParams } = parsedUrl;
    const logger = this.#logger.child({ plainUrl: `${protocol}/${pathname}` });
    logger.info("Handling deep link URL");

    const [name, route] =
      [...this.#routes]
        .toSorted(([, first], [, second]) => first.priority - second.priority)
        .find(([, { expression }]) => url.search(expression) >= 0) ?? [];
    if (!route) {
      logger.warn("No handler found for deep link URL");
      return false;
    }
    logger.debug(`Matched route '${name}'`);
    try {
      await route.handler(url, parsedUrl, searchParams);
    } catch (error) {
      logger.error("Error handling deep link URL", { error: describeFailure(error, parsedUrl) });
      return false;
    }
    logger.debug("Successfully handled deep link URL");
    return true;
  }
}

function toExpression(pattern: string): RegExp {
  return new RegExp(`^(?:${pattern.replaceAll("?", "\\?").replaceAll("*", ".*")})$`, "i");
}

/** Describes an error, without anything that it quotes from the link's query. */
function describeFailure(error: unknown, { search, searchParams }: URL): string {
  const description = error instanceof Error ? (error.stack ?? error.message) : String(error);
  // Shorter values are not secrets, and they occur inside many other words.
  const encodedValues = Array.from(search.matchAll(/=([^&]+)/g), ([, value]) => value!);
  const secrets = [search, ...encodedValues, ...searchParams.values()].filter((text) => text.length >= 8);
  return secrets.reduce((text, secret) => text.replaceAll(secret, "[REDACTED]"), description);
}
