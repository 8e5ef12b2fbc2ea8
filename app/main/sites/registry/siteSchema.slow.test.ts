/*
 * Asks a running GraphQL server about sites, over HTTP for queries and mutations and over a
 * WebSocket for subscriptions. The server and its temporary folder are shared by all tests, while
 * the stored sites are set anew before each one. The records are written straight into the user
 * data, so the answers also show how raw or incomplete records are read.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { createClient } from "graphql-ws";
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import { WebSocket } from "ws";
import { processContext } from "../../../shared/processContext.ts";
import { orvelLogger } from "../../../node/orvelLogger.ts";
import { UserData } from "../../platform/app/UserData.ts";
import { GraphQLService } from "../../platform/graphql/GraphQLService.ts";
import { SiteDataService } from "./SiteDataService.ts";

let folder: string;
let graphql: GraphQLService;

/**
 * In the stored form: "ms-subdir" is answered as "Subdir". The service "next" has a type and a
 * role that the schema's enums don't know, to show that they come out as null.
 */
const shop = {
  id: "shop",
  name: "Shop",
  path: "~/Orvel Sites/shop",
  domain: "shop.local",
  multiSite: "ms-subdir",
  services: {
    nginx: { version: "1.26.1", type: "vuzereror", role: "http", ports: { HTTP: [10002] } },
    next: { version: "15.0.0", type: "node", role: "frontend", ports: { HTTP: [10010] } },
  },
};
/**
 * Needs a domain of its own, because a later test expects the change of the shop's domain to this
 * one to be refused.
 */
const blog = { ...shop, id: "blog", name: "Blog", domain: "blog.local", multiSite: "ms-subdomain" };

beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), "orvel-schema-"));
  processContext.shellPaths = { appPath: folder, resourcesPath: folder, userDataPath: folder };
  // The expected long paths build on this: "~/Orvel Sites/shop" becomes "/home/user/Orvel
  // Sites/shop".
  processContext.homePath = "/home/user";
  graphql = new GraphQLService({ orvelLogger, userData: UserData });
  new SiteDataService({ orvelLogger, userData: UserData, sendIPCEvent: () => undefined, graphql }).listen();
  await graphql.start();
});
// Undoes the renamings of earlier tests. The record "gap" lacks nearly everything, and must
// neither fail the query nor hide its neighbours.
beforeEach(() => UserData.set("sites", { shop, gap: { id: "gap", name: null }, blog }));
afterAll(async () => {
  await graphql.onDestroy();
  rmSync(folder, { recursive: true });
});

/**
 * Errors of GraphQL come back beside the data and are not thrown, so that a test can compare
 * refused changes like any other answer.
 */
async function ask(query: string, variables: object = {}): Promise<{ data?: unknown; errors?: { message: string }[] }> {
  const { url, authToken } = globalThis.graphqlConnectionInfo!;
  const response = await fetch(url, {
    method: "POST",
    headers: { authorization: `Bearer ${authToken}` },
    body: JSON.stringify({ query, variables }),
  });
  return (await response.json()) as object;
}

test("sites are answered with all that follows from their records, whatever one of them lacks", async () => {
  const fields = `id name path domain multiSite host url httpPort longPath paths { webRoot }`;
  expect(await ask(`{ sites { ${fields} } }`)).toEqual({
    data: {
      sites: [
        {
          id: "shop",
          name: "Shop",
          path: "~/Orvel Sites/shop",
          domain: "shop.local",
          multiSite: "Subdir",
          host: "localhost:10002",
          url: "http://shop.local",
          httpPort: 10002,
          longPath: "/home/user/Orvel Sites/shop",
          paths: { webRoot: "/home/user/Orvel Sites/shop/app/public" },
        },
        expect.objectContaining({ id: "gap", name: "", domain: "", paths: { webRoot: null }, multiSite: "No" }),
        expect.objectContaining({ id: "blog", multiSite: "Subdomain" }),
      ],
    },
  });
  // Only nginx and next are in the record. Mailpit, PHP and MySQL are added behind them, in the
  // order in which the repair of a record looks for what is missing.
  expect(await ask(`{ site(id: "shop") { services { name version type role ports } } }`)).toMatchObject({
    data: {
      site: {
        services: [
          { name: "nginx", type: "vuzereror", role: "http", ports: { HTTP: [10002] } },
          { name: "next", version: "15.0.0", type: null, role: null },
          { name: "mailpit" },
          { name: "php", role: "php" },
          { name: "mysql", role: "db" },
        ],
      },
    },
  });
});

test("several sites come in the order of the registry, and unknown ids give none", async () => {
  // The ids are asked for as blog, none, shop, but the answer follows the stored order, with shop
  // first.
  expect(await ask(`{ sitesByIds(ids: ["blog", "none", "shop"]) { id } site(id: "none") { id } }`)).toEqual({
    data: { sitesByIds: [{ id: "shop" }, { id: "blog" }], site: null },
  });
});

test("a change answers what is stored then, and a bad one changes nothing", async () => {
  const update = `mutation ($id: ID!, $changes: JSON) { updateSite(id: $id, sitePartial: $changes) { name domain } }`;
  expect(await ask(update, { id: "shop", changes: { domain: "new.local" } })).toEqual({
    data: { updateSite: { name: "Shop", domain: "new.local" } },
  });
  // The domain from the change before must still be there, so a change is merged into the record
  // and does not replace it.
  expect(await ask(`mutation { renameSite(id: "shop", name: "New") { name domain } }`)).toEqual({
    data: { renameSite: { name: "New", domain: "new.local" } },
  });
  expect(await ask(update, { id: "gone", changes: { name: "Ghost" } })).toEqual({ data: { updateSite: null } });

  const before = UserData.get("sites");
  // Two values that are no objects, a domain with a character that is not allowed, and the domain
  // of another site.
  for (const changes of ["a text", null, { domain: "a;b" }, { domain: "blog.local" }]) {
    expect(await ask(update, { id: "shop", changes })).toMatchObject({ errors: [{ path: ["updateSite"] }] });
  }
  expect(UserData.get("sites")).toEqual(before);
});

test("subscribers hear of all sites or of one", async () => {
  const { subscriptionUrl, authToken } = globalThis.graphqlConnectionInfo!;
  const client = createClient({
    url: subscriptionUrl,
    webSocketImpl: WebSocket,
    connectionParams: { authToken: `Bearer ${authToken}` },
  });
  const listen = (query: string) =>
    client.iterate<{ sitesUpdated?: { name: string }[] }>({ query: `subscription { ${query} }` });
  const oneSite = listen(`siteUpdated(id: "blog") { name }`);
  const anySite = listen(`siteUpdated { name }`);
  const allSites = listen(`sitesUpdated { name }`);
  // Skips lists in which the first site still has its old name.
  const hearOfRenaming = async () => {
    // The list comes at most some times a second, so that of an earlier test may still be on its way.
    for (;;) {
      const answer = await allSites.next();
      if (answer.value?.data?.sitesUpdated?.[0]?.name !== "Shop") return answer;
    }
  };
  const answers = [oneSite.next(), anySite.next(), hearOfRenaming()];
  // The server has begun them all once it answers a query that was sent after them.
  await client.iterate({ query: "{ _empty }" }).next();

  await ask(`mutation { renameSite(id: "shop", name: "New shop") { id } }`);
  // Without this wait, the second renaming could get into the same list, which is expected to hold
  // the blog under its old name.
  await answers[2];
  // Only this one reaches the subscriber to "blog". Had the shop's renaming passed its filter, its
  // first answer would be "New shop".
  await ask(`mutation { renameSite(id: "blog", name: "New blog") { id } }`);
  expect((await Promise.all(answers)).map(({ value }) => value?.data)).toEqual([
    { siteUpdated: { name: "New blog" } },
    { siteUpdated: { name: "New shop" } },
    { sitesUpdated: [{ name: "New shop" }, { name: "" }, { name: "Blog" }] },
  ]);
  await client.dispose();
});
