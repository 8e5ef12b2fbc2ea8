/*
 * Checks how links find their route and what of them may reach the log. Each test starts with a
 * new service and empty lists. `register` adds routes that write their name to `opened`, and a
 * single mock collects what the service logs.
 */
import { beforeEach, expect, test, vi } from "vitest";
import type { Logger } from "../../../shared/logging.ts";
import { DeepLinkService } from "./DeepLinkService.ts";

const log = vi.fn<(...record: unknown[]) => void>();
const logger = {
  debug: log,
  info: log,
  warn: (message: string) => log("warn", message),
  error: log,
  // The tags are recorded as well, because the service puts a part of the link into them. Every
  // child is the same logger, so nothing escapes the mock.
  child: (tags: object) => {
    log(tags);
    return logger;
  },
} as Partial<Logger> as Logger;

let deepLink: DeepLinkService;
let opened: string[];

beforeEach(() => {
  log.mockClear();
  deepLink = new DeepLinkService({ orvelLogger: logger });
  opened = [];
});

function register(name: string, pattern: RegExp | string, priority?: number): void {
  deepLink.registerRoute(name, pattern, () => opened.push(name), `Opens ${name}`, priority);
}

test("a link goes to the first route that matches: by priority, then by age", async () => {
  register("fallback", /^tarnwell-orvel:\/\/app\/view\/foo/, 1000);
  // With the `g` flag, `test` would go on from the last match and miss every second link. The same
  // query comes twice below to show that this doesn't happen.
  register("first", /signedIn=true/g);
  register("second", /signedIn/);
  const link = "tarnwell-orvel://app/view/foo";
  for (const query of ["?signedIn=true", "?signedIn=true", "?signedIn=false", "?x=1"]) {
    expect(await deepLink.handleUrl(link + query)).toBe(true);
  }
  expect(opened).toEqual(["first", "first", "second", "fallback"]);
  expect(await deepLink.handleUrl("tarnwell-orvel://elsewhere")).toBe(false);
  expect(log).toHaveBeenCalledWith("warn", "No handler found for deep link URL");
});

// The rows cover case, the match from start to end, a literal question mark, and alternatives. In
// the last one, the end of the link must count for the first alternative too, or `one/more` would
// match.
test.each([
  ["tarnwell-orvel://app/*", "TARNWELL-ORVEL://APP/VIEW", true],
  ["tarnwell-orvel://app/*", "xtarnwell-orvel://app/", false],
  ["tarnwell-orvel://app?a=*", "tarnwell-orvel://app?a=1", true],
  ["tarnwell-orvel://(one|two)", "tarnwell-orvel://two", true],
  ["tarnwell-orvel://one|tarnwell-orvel://two", "tarnwell-orvel://one/more", false],
])("the text pattern %s and the link %s", async (pattern, link, isMatch) => {
  register("route", pattern);
  expect(await deepLink.handleUrl(link)).toBe(isMatch);
});

test("a name has one route, at the place of its first", () => {
  register("a", /a/);
  register("b", "b*");
  // The new priority changes the order in which links are tried, but not the place in the list.
  register("a", /c/, 0);
  expect(deepLink.getRoutes()).toEqual([
    { name: "a", pattern: "/c/", description: "Opens a", priority: 0 },
    { name: "b", pattern: "b*", description: "Opens b", priority: 10 },
  ]);
  expect(log).toHaveBeenCalledWith("warn", "Deep link route 'a' is already registered. Overwriting.");
  expect(() => register("c", /c/, -1)).toThrow("Priority must be non-negative");
  expect([deepLink.unregisterRoute("a"), deepLink.unregisterRoute("a")]).toEqual([true, false]);
});

test("nothing of a link's query reaches the log, whatever goes wrong", async () => {
  const link = "tarnwell-orvel://app/view?code=open%20sesame&state=1";
  deepLink.registerRoute(
    "signIn",
    /code=/,
    async (url, _parsedUrl, query) => {
      // The handler fails only after a pause, so the service must wait for it to notice.
      await Promise.resolve();
      const [encodedCode] = /open[^&]*/.exec(url)!;
      // The message holds the value decoded, encoded and within the whole link, and each form must
      // disappear.
      const message = `The code ${query.get("code")} (${encodedCode}) of ${url} is too old`;
      throw Object.assign(new Error(message), { input: url });
    },
    "Signs in",
  );
  // This route matches too, but after a failed handler the link isn't passed on.
  register("never tried", /app/);
  expect(await deepLink.handleUrl(link)).toBe(false);
  await expect(deepLink.handleUrl("code=open%20sesame")).rejects.not.toHaveProperty("input");
  expect(opened).toEqual([]);
  const records = JSON.stringify(log.mock.calls);
  expect(records).toContain('"plainUrl":"tarnwell-orvel://view"');
  // The rest of the message must stay readable, so dropping the error altogether would not do.
  expect(records).toContain("is too old");
  expect(records).not.toContain("sesame");
});
