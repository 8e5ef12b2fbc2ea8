/*
 * Drives a SitesOrganizationService, which arranges sites in groups, with real UserData in a
 * temporary folder and mocks for sites, analytics and windows. `listen` hands the service's
 * GraphQL fragment to the mocked registration, which builds an engine from it, so queries and
 * direct calls act on the same service. The tests compare groups, stored data and the calls of the
 * mocks. The list of groups has an order of its own, with new groups first, while a group's place
 * in the sidebar is its index.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { processContext } from "../../../shared/processContext.ts";
import { getLogger, type Logger } from "../../../shared/logging.ts";
import { Site } from "../../../shared/models/Site.ts";
import type { AnalyticsV2Service } from "../../platform/analytics/AnalyticsV2Service.ts";
import { UserData } from "../../platform/app/UserData.ts";
import { createSchema } from "../../platform/graphql/createSchema.ts";
import { gql } from "../../platform/graphql/gql.ts";
import { GraphQLEngine } from "../../platform/graphql/GraphQLEngine.ts";
import type { GraphQLService, Resolvers } from "../../platform/graphql/GraphQLService.ts";
import type { SiteDataService } from "./SiteDataService.ts";
import { SitesOrganizationService } from "./SitesOrganizationService.ts";

let folder: string;
let sites: Record<string, Site>;
const trackEvent = vi.fn<(event: string, properties?: object) => void>();
const sendIPCEvent = vi.fn<(channel: string) => void>();
const emitSiteUpdate = vi.fn<SiteDataService["emitSiteUpdate"]>();
let organization: SitesOrganizationService;
let engine: GraphQLEngine;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "orvel-groups-"));
  // Has to come before the first use of UserData: the new folder is what lets each test begin
  // without stored groups.
  processContext.shellPaths = { appPath: "/app", resourcesPath: "/extraResources", userDataPath: folder };
  setSites("a", "b", "c");
  // The mocks live as long as the module, so without this a test would also count the calls of
  // those before it.
  vi.clearAllMocks();
  organization = new SitesOrganizationService({
    analyticsV2: { trackEvent } as unknown as AnalyticsV2Service,
    orvelLogger: getLogger({}),
    userData: UserData,
    siteData: {
      // Looks up the variable at each call, so that `setSites` takes effect in the middle of a
      // test.
      getSites: () => sites,
      getSite: (id) => sites[id] ?? null,
      emitSiteUpdate,
    } as Partial<SiteDataService> as SiteDataService,
    sendIPCEvent: sendIPCEvent as never,
    graphql: {
      registerGraphQLService(_id, typeDefs, resolvers) {
        // `Site` has only an id here, so `siteLastStartedTimestamp`, which a test queries below,
        // has to come from the service's own fragment.
        const site = gql`
          type Site {
            id: ID!
          }
          extend type Query {
            sites: [Site!]
          }
        `;
        const logger = {} as Logger;
        const siteResolvers: Resolvers = { Query: { sites: () => Object.values(sites) } };
        const fragments = [
          { typeDefs, resolvers },
          { typeDefs: site, resolvers: siteResolvers },
        ];
        engine = new GraphQLEngine(createSchema(fragments, logger), logger);
      },
    } as Partial<GraphQLService> as GraphQLService,
  });
  organization.listen();
});
afterEach(() => rmSync(folder, { recursive: true }));

function setSites(...ids: string[]) {
  sites = Object.fromEntries(ids.map((id) => [id, new Site({ id, name: id, services: {} })]));
}

/** Each group as `index name: sites`, in the order in which clients get them. */
const groups = () =>
  organization.getSiteGroups().map(({ index, name, siteIds }) => `${index} ${name}: ${siteIds.join("")}`);

test("stars become a group when there are no groups yet", () => {
  // Of the three entries only `b` makes it into the new group: `c` is not starred, and `gone` has
  // no site. Reading the groups also drops the stored entry of `gone`.
  UserData.set("sites-organization", { b: { isStarred: true }, c: { isStarred: false }, gone: { isStarred: true } });
  UserData.set("persistence", { sortLastStartedEnabled: true });
  expect(groups()).toEqual(["1 Starred: b", "0 Sites: ac"]);
  expect(organization.getSortSitesByLastStarted()).toBe(true);
  expect(UserData.get("sites-organization")).toEqual({ b: { isStarred: true }, c: { isStarred: false } });

  // `d` is in no group yet. The next read gives it to the default group and stores that in
  // `siteMap`.
  setSites("a", "b", "c", "d");
  expect(groups()).toEqual(["1 Starred: b", "0 Sites: acd"]);
  expect(UserData.get("site-groups")).toMatchObject({ siteMap: { a: "default", b: "starred", d: "default" } });
});

test("a new group comes first in the sidebar or at its index, and takes its sites out of their groups", () => {
  expect(organization.createSiteGroup("Work", ["c", "a"])).toMatchObject({ siteIds: ["c", "a"], open: true, index: 1 });
  expect(groups()).toEqual(["1 Work: ca", "0 Sites: b"]);
  // Index 0 is taken by Sites, so Sites moves from 0 to 1 and Work from 1 to 2. The list still has
  // Low first because it is the newest.
  organization.createSiteGroup("Low", [], 0, false);
  expect(groups()).toEqual(["0 Low: ", "2 Work: ca", "1 Sites: b"]);
  // The first two calls belong to Work. What the creation of Low sends is not compared.
  expect(trackEvent.mock.calls.slice(0, 2)).toEqual([
    ["v2_site_group_created", { groupName: "Work" }],
    ["v2_site_moved", { method: "context_menu", numSites: 2, groupName: "Work" }],
  ]);
});

test("a deleted group leaves its sites to the default group", () => {
  const work = organization.createSiteGroup("Work", ["b", "a"]);
  organization.createSiteGroup("Play");
  trackEvent.mockClear();
  expect(organization.deleteSiteGroup(work.id)).toEqual(work);
  // Sites held only `c` and gets `b` and `a` at its end, in the order they had in Work. Play moves
  // down from 2 to 1, so the indexes stay without a gap.
  expect(groups()).toEqual(["1 Play: ", "0 Sites: cba"]);
  expect(trackEvent.mock.calls).toEqual([
    ["v2_site_group_deleted", { groupName: "Work" }],
    ["v2_site_moved", { method: "context_menu", numSites: 2, groupName: "Sites" }],
  ]);
  expect(() => organization.deleteSiteGroup("default")).toThrow("The default Site Group cannot be deleted");
});

test("sites move to the end of a group or out of all, and windows hear of it when asked for", () => {
  const { id } = organization.createSiteGroup("Work");
  const names = (changed: { name: string }[]) => changed.map(({ name }) => name);
  // The answer holds the groups that changed: Sites, which loses `b`, and Work, which gains it. An
  // id without a site is taken in like the others.
  expect(names(organization.moveSitesToGroup(["b", "unknown"], id))).toEqual(["Sites", "Work"]);
  // A move within the same group puts the site at its end, so `ac` becomes `ca`, and the group is
  // reported once.
  expect(names(organization.moveSitesToGroup(["a"], "default"))).toEqual(["Sites"]);
  expect(groups()).toEqual(["1 Work: bunknown", "0 Sites: ca"]);
  expect(sendIPCEvent).not.toHaveBeenCalled();

  expect(names(organization.deleteSitesFromGroups(["unknown", "c"], true))).toEqual(["Work", "Sites"]);
  // Two groups have changed, but windows get a single message.
  expect(sendIPCEvent.mock.calls).toEqual([["refetchGroups"]]);
  // `c` has to be gone from the sites as well, or the next read would give it to the default group
  // again.
  setSites("a", "b");
  expect(groups()).toEqual(["1 Work: b", "0 Sites: a"]);
});

// Before the move the indexes are Sites 0, One 1, Two 2, Three 3. Index 99 becomes 3, where Three
// already stands, so no group is reported. Index -5 becomes 0 and shifts all the others up by one.
test.each([
  [1, "Sites, Three, One, Two", ["Three", "One", "Two"]],
  [99, "Sites, One, Two, Three", []],
  [-5, "Three, Sites, One, Two", ["Three", "Sites", "One", "Two"]],
])("a group moved to index %i stands at the nearest that there is", (index, order, changed) => {
  for (const name of ["One", "Two"]) organization.createSiteGroup(name);
  const { id } = organization.createSiteGroup("Three");
  expect(organization.moveGroupToIndex(id, index).map(({ name }) => name)).toEqual(changed);
  // The list comes with new groups first, so it has to be sorted to show the sidebar's order.
  const inOrder = organization.getSiteGroups().toSorted((a, b) => a.index - b.index);
  expect(inOrder.map(({ name }) => name).join(", ")).toBe(order);
  expect(inOrder.map((group) => group.index)).toEqual([0, 1, 2, 3]);
});

test("a group that nobody knows changes nothing", () => {
  // The first read creates the groups and stores them. Without it, `before` would lack them, and
  // the comparison at the end could not tell this from a change by a failed call.
  organization.getSiteGroups();
  const before = UserData.get("site-groups");
  // A plain object inherits members under the last two names, so a lookup that does not ask for
  // own keys would find something there.
  for (const id of ["gone", "constructor", "__proto__"]) {
    for (const act of [
      () => organization.getSiteGroupById(id),
      () => organization.deleteSiteGroup(id),
      () => organization.renameSiteGroup(id, "New"),
      () => organization.moveSitesToGroup(["a"], id, true),
      () => organization.setGroupOpen(id, true),
      () => organization.moveGroupToIndex(id, 0),
    ]) {
      expect(act).toThrow(`Group with id ${id} does not exist.`);
    }
  }
  expect(UserData.get("site-groups")).toEqual(before);
  // Not even the move that asks for a message to windows may send one when it fails.
  expect([...trackEvent.mock.calls, ...sendIPCEvent.mock.calls]).toEqual([]);
});

test("clients arrange the sidebar over GraphQL", async () => {
  // GraphQL runs the fields of a mutation one after the other, so each answer builds on those
  // before: the move turns `abc` into `bca`, and the deletion leaves `ca`. Null for `index` and
  // `open` counts as not given, and `setGroupOpen` without a value closes the group that was open.
  const query = `mutation {
    createSiteGroup(name: "Work", siteIds: null, index: null, open: null) { siteIds index open }
    renameSiteGroup(id: "default", name: "Rest") { id name }
    setGroupOpen(id: "default") { open }
    moveSitesToGroup(siteIds: ["a"], id: "default") { siteIds }
    deleteSitesFromGroups(siteIds: ["b"]) { siteIds }
    moveGroupToIndex(id: "default", index: 1) { name index }
    setSortSitesByLastStarted(sortSitesByLastStarted: true)
    setSidebarCollapsed(sidebarCollapsed: true)
  }`;
  expect((await engine.run({ query })).data).toEqual({
    createSiteGroup: { siteIds: [], index: 1, open: true },
    renameSiteGroup: { id: "default", name: "Rest" },
    setGroupOpen: { open: false },
    moveSitesToGroup: [{ siteIds: ["b", "c", "a"] }],
    deleteSitesFromGroups: [{ siteIds: ["c", "a"] }],
    moveGroupToIndex: [
      { name: "Work", index: 0 },
      { name: "Rest", index: 1 },
    ],
    setSortSitesByLastStarted: true,
    setSidebarCollapsed: true,
  });
  const read = `{ sortSitesByLastStarted sidebarCollapsed siteGroup(id: "default") { siteIds } siteGroups { name } }`;
  expect((await engine.run({ query: read })).data).toEqual({
    sortSitesByLastStarted: true,
    sidebarCollapsed: true,
    // Moving the group has given the site without one to it again.
    siteGroup: { siteIds: ["c", "a", "b"] },
    siteGroups: [{ name: "Work" }, { name: "Rest" }],
  });
});

test("the last start of a site is told to everyone and stays out of its record", async () => {
  UserData.set("sites-organization", { a: { isStarred: true } });
  organization.saveSortData({ siteId: "a", sortData: { siteLastStartedTimestamp: 1_700_000_000_000 } });
  expect(emitSiteUpdate.mock.calls).toEqual([
    [{ id: "a", name: "a", services: {}, siteLastStartedTimestamp: 1_700_000_000_000 }],
  ]);
  // The models in `sites` know nothing of the start, so the time can only come from what the
  // service has stored. A site without one gets null.
  expect((await engine.run({ query: "{ sites { id siteLastStartedTimestamp } }" })).data).toEqual({
    sites: [
      { id: "a", siteLastStartedTimestamp: 1_700_000_000_000 },
      { id: "b", siteLastStartedTimestamp: null },
      { id: "c", siteLastStartedTimestamp: null },
    ],
  });

  // For an unknown site the time is stored but nobody is told, so the mock keeps its single call
  // from before.
  organization.saveSortData({ siteId: "gone", sortData: { siteLastStartedTimestamp: 1 } });
  expect(emitSiteUpdate).toHaveBeenCalledOnce();
  // The sort data joins the star that `a` already had and does not replace it.
  expect(UserData.get("sites-organization")).toEqual({
    a: { isStarred: true, sortData: { siteLastStartedTimestamp: 1_700_000_000_000 } },
    gone: { sortData: { siteLastStartedTimestamp: 1 } },
  });
});
