import { mkdir, mkdtemp, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { createClient } from "graphql-ws";
import type { Browser, Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { WebSocket } from "ws";
import type { GraphQLConnectionInfo } from "../app/shared/globals.ts";
import { launchBrowser } from "./support/browser.ts";
import { Orvel } from "./support/startOrvel.ts";

let browser: Browser;
beforeAll(async () => {
  browser = await launchBrowser();
});
afterAll(() => browser.close());

async function startWithSites(sites: object): Promise<Orvel> {
  const home = await mkdtemp(join(tmpdir(), "orvel-"));
  await mkdir(join(home, "Orvel"));
  await writeFile(join(home, "Orvel", "sites.json"), JSON.stringify(sites));
  return await Orvel.start({ home });
}

/** Sends a query like the window itself, which can do so right from its start. */
const ask = (page: Page, query: string) =>
  page.evaluate(async (text) => {
    const { url, authToken } = globalThis.graphqlConnectionInfo!;
    const response = await fetch(url, {
      method: "POST",
      headers: { authorization: `Bearer ${authToken}`, "content-type": "application/json" },
      body: JSON.stringify({ query: text }),
    });
    return (await response.json()) as { data: Record<string, unknown> };
  }, query);

test("a script hears what a window changes, and holds up no quit", async () => {
  await using orvel = await startWithSites({
    blog: { id: "blog", name: "Blog", path: "~/blog", domain: "blog.local" },
    shop: { id: "shop", name: "Shop", path: "~/shop", domain: "shop.local" },
  });
  const page = await browser.newPage();
  await page.goto(await orvel.nextWindow());
  expect(
    await ask(page, "{ sites { name url siteLastStartedTimestamp } siteGroups { name siteIds } jobs { id } }"),
  ).toEqual({
    data: {
      sites: [
        { name: "Blog", url: "http://blog.local", siteLastStartedTimestamp: null },
        { name: "Shop", url: "http://shop.local", siteLastStartedTimestamp: null },
      ],
      siteGroups: [{ name: "Sites", siteIds: ["blog", "shop"] }],
      jobs: [],
    },
  });

  const { subscriptionUrl, authToken } = (await orvel.readRecord("graphql-connection-info")) as GraphQLConnectionInfo;
  const script = createClient({
    url: subscriptionUrl,
    webSocketImpl: WebSocket,
    connectionParams: { authToken: `Bearer ${authToken}` },
    retryAttempts: 0,
  });
  const updates = script.iterate({ query: 'subscription { siteUpdated(id: "blog") { name } }' });
  const update = updates.next();
  // The subscription uses the same connection, so it has begun when this is answered.
  await script.iterate({ query: "{ __typename }" }).next();
  await ask(page, 'mutation { renameSite(id: "blog", name: "Diary") { id } }');
  expect(await update).toMatchObject({ value: { data: { siteUpdated: { name: "Diary" } } } });
  expect(await orvel.readRecord("sites")).toMatchObject({ blog: { name: "Diary" }, shop: { name: "Shop" } });

  const end = updates.next().catch(() => undefined);
  orvel.process.kill("SIGTERM");
  expect(await orvel.ended()).toBe(0);
  await end;
});
