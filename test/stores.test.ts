import { EventEmitter } from "node:events";
import { autorun } from "mobx";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { addIpcAsyncListener } from "../app/main/platform/messages/addIpcAsyncListener.ts";
import type * as RootStoreModule from "../app/renderer/_stores/RootStore.ts";
import { FeatureFlagService } from "../app/main/platform/featureFlags/FeatureFlagService.ts";
import { setServiceContainer } from "../app/main/platform/serviceContainer/getServiceContainer.ts";
import type { ServiceContainer } from "../app/main/platform/serviceContainer/ServiceContainer.ts";
import { toasts } from "../app/renderer/_components/feedback/toast.ts";
import { BACKUP_PASSWORD_CANCELLED_MESSAGE } from "../app/shared/constants/backup.ts";
import type { Services } from "../app/main/start/Services.ts";
import { connectBroadcast, sendIPCEvent } from "../app/shared/ipc/sendIPCEvent.ts";
import { Site } from "../app/shared/models/Site.ts";
import type { BackupMetadata } from "../app/shared/types/BackupMetadata.ts";
import type { ConnectArgs } from "../app/shared/types/ConnectArgs.ts";
import type { HubUser } from "../app/shared/types/HubUser.ts";
import type { SiteJSON } from "../app/shared/types/SiteJSON.ts";
import type { TarnwellSite } from "../app/shared/types/TarnwellRecords.ts";
import type { TarnwellDezorOzizArgs } from "../app/shared/types/TarnwellTransfer.ts";
import { Messages } from "../app/shell/main/Messages.ts";
import type { SenderEvent } from "../app/shell/shell.ts";

const record = (id: string, members: Partial<SiteJSON> = {}): SiteJSON => ({
  id,
  name: id,
  path: `~/${id}`,
  domain: `${id}.local`,
  services: {},
  ...members,
});

let stores: typeof RootStoreModule;
const updateSite = vi.fn<(siteId: string, changes: Partial<SiteJSON>) => void>();
const ann = { name: "Ann", email: "ann@example.test" } as HubUser;

/** What the services for accounts answer. Nobody is signed in to the hosting platforms in the beginning. */
const accounts = {
  "capi:getUserInfo": vi.fn<() => unknown>(() => ({ error: "Something went wrong" })),
  "orvelHubAPI:logout": vi.fn<() => unknown>(),
  "orvelHubOauth:refreshAccessTokens": vi.fn<() => unknown>(),
  "orvelHubOauth:unauthenticate": vi.fn<() => unknown>(),
  "tarnwellAPI:getAuthStatus": vi.fn<() => unknown>(() => false),
  "tarnwellAPI:me": vi.fn<() => unknown>(),
  "workspaceCacheService:flushHubCredentials": vi.fn<() => unknown>(),
};
const saveProfiles = vi.fn<(profiles: unknown, type: string) => void>();

/** Joins a window and the main process: what one of them sends reaches the other's listeners. */
beforeAll(async () => {
  const messages = new Messages();
  const events = new EventEmitter().setMaxListeners(0);
  const reply = (channel: string, ...args: unknown[]) => events.emit(channel, {}, ...args);
  const desktopShell = {
    remoteAsync: () => ({ updateSite, get: async () => undefined }),
    context: {
      hubUser: ann,
      sites: { shop: record("shop"), blog: record("blog") },
      newSiteDefaults: { adminEmail: "ann@example.test", siteLanguage: "de_DE", sitesPath: "~/Sites", tld: ".test" },
    },
    on: (channel: string, listener: () => void) => {
      events.on(channel, listener);
      return () => events.off(channel, listener);
    },
    send: (channel: string, ...args: unknown[]) => messages.raise(channel, { reply } as unknown as SenderEvent, args),
  };
  vi.stubGlobal("window", Object.assign(new EventTarget(), { desktopShell }));
  vi.stubGlobal("navigator", { onLine: true, platform: "Linux" });
  vi.stubGlobal("reportError", (error: unknown) => console.error(error));
  connectBroadcast({
    toWindow: (channel, args) => reply(channel, ...(JSON.parse(args) as unknown[])),
    toMainProcess: (channel, args) => messages.emitJson(channel, args),
  });
  setServiceContainer({ services: { desktopShell: { messages } } } as unknown as ServiceContainer);
  const userData = { get: () => ({ requireAccountForLiveLinks: false }) } as unknown as Services["userData"];
  new FeatureFlagService({ userData, addIpcAsyncListener }).listen();
  for (const [channel, answer] of Object.entries(accounts)) addIpcAsyncListener(channel, () => answer());
  messages.on("workspaceCacheService:saveProfiles", (_event, ...save: Parameters<typeof saveProfiles>) => {
    saveProfiles(...save);
  });
  stores = await import("../app/renderer/_stores/RootStore.ts");
});
afterAll(() => vi.unstubAllGlobals());

test("sites follow the registry, and only what has changed is drawn anew", () => {
  const { $sites } = stores.$root;
  const shop = $sites.getSiteStoreBySiteId("shop")!;
  const drawn: string[] = [];
  const stopDrawing = autorun(() => drawn.push(`${shop.siteData.name} ${shop.siteStatus}`));
  $sites.setSiteStatuses({ shop: "running" });
  const news = record("news", { hostConnections: [{ hostId: "vel", remoteSiteId: "7" }] });
  sendIPCEvent("refreshSites", { shop: record("shop"), news });
  sendIPCEvent("refreshSites", { shop: record("shop", { name: "Store" }), news });
  stopDrawing();

  expect(drawn).toEqual(["shop undefined", "shop running", "Store running"]);
  expect($sites.sites.map(({ name, siteDataRemoteSiteId }) => [name, siteDataRemoteSiteId])).toEqual([
    ["Store", undefined],
    ["news", "7"],
  ]);
  expect([new Site({ id: "shop" }).name, Site.find("blog")]).toEqual(["Store", null]);
});

test("what a window has changed in a site lasts until the registry tells otherwise", () => {
  const { $sites } = stores.$root;
  const shop = record("shop", { hostConnections: [{ hostId: "vel" }] });
  sendIPCEvent("refreshSites", { shop });
  $sites.getSiteStoreBySiteId("shop")!.siteData.hostConnections = null;
  sendIPCEvent("refreshSites", { shop });
  expect($sites.getSiteStoreBySiteId("shop")!.siteData.hostConnections).toEqual([{ hostId: "vel" }]);
});

test("a site's connection is replaced as a whole, and stored only on request", async () => {
  sendIPCEvent("refreshSites", { shop: record("shop") });
  const shop = stores.$root.$sites.getSiteStoreBySiteId("shop")!;
  const connection = { hostId: "vel", userId: "3", accountId: "4", remoteSiteId: "7" } as const;
  const seen: unknown[] = [];
  const stopLooking = autorun(() => seen.push(shop.siteDataRemoteSiteId));
  expect(shop.updateHostConnection(connection)).toEqual({ hostConnections: [connection] });
  expect([shop.hostUserAccountId, shop.siteDataHostAccount]).toEqual(["vel:3:4", { hostId: "vel", accountId: "4" }]);
  await shop.removeConnectData();
  stopLooking();
  expect(seen).toEqual([undefined, "7", undefined]);
  expect([shop.siteData.hostConnections, shop.hostUserAccountId]).toEqual([null, undefined]);
  expect(updateSite.mock.calls).toEqual([["shop", { hostConnections: null }]]);
});

test("who waits for a site to run hears of it once it does", async () => {
  const { $sites } = stores.$root;
  $sites.setSiteStatuses({ shop: "starting" });
  const heard = vi.fn<() => void>();
  const running = $sites.getSiteStoreBySiteId("shop")!.verifyRunning.then(heard);
  await Promise.resolve();
  expect(heard).not.toHaveBeenCalled();
  $sites.setSiteStatuses({ shop: "running" });
  await running;
});

test.each([
  [
    { label: "Exporting", progress: 20 },
    { label: "Exporting", progress: 20 },
  ],
  ["Installing WordPress", { label: "Installing WordPress", stripes: true }],
  ["", { label: "", stripes: true }],
  [null, undefined],
])("the message %j is shown as %j", (message, shown) => {
  sendIPCEvent("updateSiteMessage", "shop", message);
  expect(stores.$root.$sites.getSiteStoreBySiteId("shop")?.siteMessage).toEqual(shown);
});

test("a banner comes up once, on all pages unless it names one", () => {
  const { $banner } = stores.$root;
  $banner.addBanner({ id: "update", component: "An update is there." });
  $banner.addBanner({ id: "update", component: "Another text." });
  $banner.addBanner({ id: "hosts", component: "Missing hosts entry.", domain: "siteinfo" });
  expect($banner.banners).toEqual([
    { id: "update", component: "An update is there.", domain: "all" },
    { id: "hosts", component: "Missing hosts entry.", domain: "siteinfo" },
  ]);
  $banner.removeBanner("update");
  expect($banner.banners.map(({ id }) => id)).toEqual(["hosts"]);
});

test("features are on as the main process says", async () => {
  const { $featureFlags } = stores.$root;
  await expect.poll(() => $featureFlags.isLoaded).toBe(true);
  const names = ["orvelAccountsWelcomeScreen", "requireAccountForLiveLinks", "unknown", "toString"];
  expect(names.map((name) => $featureFlags.isEnabled(name))).toEqual([true, false, false, false]);
});

test("addresses are right as soon as the routing mode is known to have changed", () => {
  const { $router } = stores.$root;
  const seen: unknown[] = [];
  const stopLooking = autorun(() => seen.push([$router.mode, globalThis.localhostRouting]));
  sendIPCEvent("router:setMode", "localhost");
  sendIPCEvent("router:setMode", "standard");
  stopLooking();
  expect(seen).toEqual([
    [undefined, undefined],
    ["localhost", true],
    ["standard", false],
  ]);
});

test("the network's comings and goings are known", () => {
  const { $offline } = stores.$root;
  expect($offline.offline).toBe(false);
  window.dispatchEvent(new Event("offline"));
  expect($offline.offline).toBe(true);
  window.dispatchEvent(new Event("online"));
  expect($offline.offline).toBe(false);
});

test("a new site's domain and folder follow its name, and everything starts anew with the next site", () => {
  const { $createSite } = stores.$root;
  const first = [$createSite.siteSettings, $createSite.wpCredentials, $createSite.siteLanguage];
  $createSite.updateSiteSettings({ siteDomain: "typed.test" });
  $createSite.updateSiteName("My  Shop!");
  $createSite.updateWpCredentials({ adminUsername: "ann" });
  $createSite.updateSiteLanguage("fr_FR");
  expect($createSite.siteSettings).toMatchObject({
    siteName: "My  Shop!",
    siteDomain: "my-shop.test",
    sitePath: "~/Sites/my-shop",
  });
  $createSite.resetDefaults();
  expect([$createSite.siteSettings, $createSite.wpCredentials, $createSite.siteLanguage]).toEqual(first);
});

test("without a name no site is requested, and only its own failure frees the button", () => {
  const { $createSite } = stores.$root;
  const requests: unknown[] = [];
  const { desktopShell } = window;
  const send = desktopShell.send.bind(desktopShell);
  const showErrorBox = vi.fn<() => void>();
  Object.assign(desktopShell, { showErrorBox, send: (...message: unknown[]) => requests.push(message) });
  $createSite.submitSite();
  expect([$createSite.isSubmitting, showErrorBox.mock.calls.length]).toEqual([false, 1]);

  $createSite.updateSiteName("Shop");
  $createSite.submitSite();
  sendIPCEvent("siteNotAdded", "Bakery");
  expect($createSite.isSubmitting).toBe(true);
  sendIPCEvent("siteNotAdded", "Shop");
  expect($createSite.isSubmitting).toBe(false);
  Object.assign(desktopShell, { send });
});

test("an account that signs in again keeps its place, with its new address", () => {
  const { $dropbox, $googleDrive, $createSite } = stores.$root;
  const addresses = () => $dropbox.accounts.map(({ email }) => email);
  sendIPCEvent("dropbox:accountAdded", { id: "dbid:1", email: "ann@example.test" });
  sendIPCEvent("dropbox:accountAdded", { id: "dbid:2", email: "bea@example.test" });
  sendIPCEvent("dropbox:accountAdded", { id: "dbid:1", email: "ann@home.test" });
  expect(addresses()).toEqual(["ann@home.test", "bea@example.test"]);
  sendIPCEvent("dropbox:accountRemoved", "dbid:1");
  sendIPCEvent("dropbox:accountRemoved", "dbid:unknown");
  expect([addresses(), $googleDrive.hasAccounts]).toEqual([["bea@example.test"], false]);
  expect($createSite.hasConnectedCloudProvider).toBe(true);
});

test("who is signed in to the hub stays so until they sign out or the hub ends it", async () => {
  const { $hub } = stores.$root;
  expect($hub.user).toEqual(ann);
  accounts["orvelHubOauth:refreshAccessTokens"].mockRejectedValueOnce(new Error("Orvel Hub can't be reached."));
  await $hub.refreshHubAuth();
  sendIPCEvent("orvelHubAPI:getUserFailed", { message: "HTTP 500" });
  expect($hub.user).toEqual(ann);

  accounts["orvelHubAPI:logout"].mockImplementationOnce(() => sendIPCEvent("orvelHubAPI:getUserSucces", ann));
  await $hub.logout();
  expect([$hub.user, saveProfiles.mock.calls]).toEqual([null, []]);
  expect(accounts["orvelHubOauth:unauthenticate"]).toHaveBeenCalledOnce();

  sendIPCEvent("orvelHubAPI:getUserSucces", ann);
  expect([$hub.user, saveProfiles.mock.calls]).toEqual([ann, [[[ann], "hub"]]]);
  sendIPCEvent("orvelHubOauth:signedOut");
  expect($hub.user).toBeNull();
  await expect.poll(() => accounts["workspaceCacheService:flushHubCredentials"]).toHaveBeenCalledTimes(2);
});

test("the connections to hosting platforms are those of whoever is signed in", async () => {
  const { $connect, $tarnwell, $vel } = stores.$root;
  const users = () =>
    $connect.$users.connectionsByUser.map(({ user }) => $connect.$users.getConnectionIdForHostUser(user));
  accounts["capi:getUserInfo"].mockReturnValueOnce(null);
  await $vel.initAuthStatus();
  expect([$vel.authed, users()]).toEqual([true, []]);
  accounts["capi:getUserInfo"].mockReturnValueOnce({ userId: "7", velEmail: "ann@example.test" });
  sendIPCEvent("velOauth:success");
  await expect.poll(users).toEqual(["vel:7"]);

  // Ann's profile arrives after Bea has signed in.
  const late = Promise.withResolvers<unknown>();
  accounts["tarnwellAPI:getAuthStatus"].mockReturnValue(true);
  accounts["tarnwellAPI:me"].mockReturnValueOnce(late.promise).mockReturnValueOnce({ username: "bea" });
  const refresh = $tarnwell.refreshTarnAPI();
  await expect.poll(() => accounts["tarnwellAPI:me"]).toHaveBeenCalledOnce();
  sendIPCEvent("refreshTarnAPI");
  await expect.poll(users).toEqual(["vel:7", "tarnwell:bea"]);
  late.resolve({ username: "ann" });
  await refresh;
  expect(users()).toEqual(["vel:7", "tarnwell:bea"]);

  accounts["tarnwellAPI:me"].mockRejectedValueOnce(new Error("HTTP 500"));
  await $tarnwell.refreshTarnAPI();
  expect([$tarnwell.authed, $tarnwell.isLoading]).toEqual([true, false]);
  accounts["tarnwellAPI:getAuthStatus"].mockReturnValue(false);
  sendIPCEvent("refreshTarnAPI");
  sendIPCEvent("velOauth:signedOut");
  await expect.poll(() => [$tarnwell.authed, $vel.authed, users()]).toEqual([false, false, []]);
});

test("Tarnwell gets what is asked for, with what the site remembers if it works", async () => {
  const { ConnectHostAdapterTarnwellRemoteSite } =
    await import("../app/renderer/_stores/connect/ConnectHostAdapterTarnwellRemoteSite.tsx");
  const { $connect, $sites } = stores.$root;
  const user = { hostId: "tarnwell", userId: "ann", accountId: "ann" } as const;
  const production = { ...user, remoteSiteId: "12", remoteSiteEnv: "production" };
  const staging = { ...production, remoteSiteEnv: "staging" };
  sendIPCEvent("refreshSites", { shop: record("shop", { environment: "custom", hostConnections: [staging] }) });
  const requests: [string, Partial<TarnwellDezorOzizArgs>][] = [];
  for (const channel of ["pullService:pull-to-site", "pushService:push-to-site", "pushService:push"] as const) {
    addIpcAsyncListener(channel, (request: TarnwellDezorOzizArgs) => requests.push([channel, request]) > 0);
  }
  const remoteRecord = { id: 12, staging_enabled: true, wordpress: {}, server: { php_version: "7.0.33" } };
  const remoteSite = new ConnectHostAdapterTarnwellRemoteSite(remoteRecord as TarnwellSite, user, $connect);
  // Who has pushed a site with a custom environment can do so again.
  expect([...remoteSite.incompatWarnings.pull, ...remoteSite.incompats.pull]).toEqual(["phpupgrade"]);

  const adapter = remoteSite.$hostAdapter;
  const $site = $sites.getSiteStoreBySiteId("shop")!;
  const options = { $site, remoteSite, connectEnvironment: "staging", includeDatabase: false } as const;
  const files = { add: ["./a"], rm: [], ln: [], mkdir: [] };
  adapter.pullSiteNew(record("shop"), remoteSite, "production", false);
  adapter.pushSite(options);
  adapter.pullDb({ ...options, skipHostConnectionUpdate: true });
  adapter.syncFromDezorOziz($site, remoteSite, "push", true, "staging", false, files, "9");
  // A window that is loaded again right after the click has sent them already.
  expect(requests).toMatchObject([
    ["pullService:pull-to-site", { includeSql: true, requiresProvisioning: true, connection: production }],
    ["pushService:push-to-site", { environment: "staging", includeSql: false, fullSync: true }],
    ["pullService:pull-to-site", { includeSql: true, fullSync: false, dbOnly: true }],
    ["pushService:push", { includeSql: true, partialMigrationID: "9", syncInstructions: files }],
  ]);
  expect(requests.map(([, { connection }]) => connection)).toEqual([
    production,
    { ...staging, database: false, databaseOnly: false, dezorOziz: false },
    undefined,
    { ...staging, database: true, databaseOnly: false, dezorOziz: true },
  ]);
});

test("Veltrane gets the same, and the name for the history", async () => {
  const { $connect, $sites } = stores.$root;
  const staging = { hostId: "vel", userId: "7", accountId: "1", remoteSiteId: "3", remoteSiteEnv: "staging" } as const;
  sendIPCEvent("refreshSites", { shop: record("shop") });
  const installs = [{ id: "4", name: "jamstg", environment: "staging" as const }];
  const requests: ConnectArgs[] = [];
  addIpcAsyncListener("capi:getSitesList", () => [{ id: "3", name: "Jam", account: { id: "1" }, installs }]);
  for (const channel of ["velPullService:pull", "velPushService:push"] as const) {
    addIpcAsyncListener(channel, (request: ConnectArgs) => requests.push(request) > 0);
  }

  const adapter = $connect.$hostAdapters.getHostAdapter("vel")!;
  const $site = $sites.getSiteStoreBySiteId("shop")!;
  $connect.$users.registerConnectionForHostUser({ hostId: "vel", userId: "7" });
  const [remoteSite] = await adapter.requestRemoteSites($connect.$users.getConnectionByHostId("vel")!);
  expect(remoteSite!.environments.map(({ label, disabled }) => [label, disabled])).toEqual([
    ["Staging (jamstg)", false],
    ["Production", true],
    ["Development", true],
  ]);
  const options = { $site, remoteSite: remoteSite!, connectEnvironment: "staging" } as const;
  const files = { add: ["./a"], rm: ["./b"], ln: ["./c"], mkdir: ["./d"] };
  adapter.syncFromDezorOziz($site, remoteSite!, "push", false, "staging", false, files, 0);
  adapter.pushDb(options);
  adapter.pushSite({ ...options, connectEnvironment: "production" });
  const place = { localSiteId: "shop", veltraneSiteId: "3", environment: "staging" };
  const install = { ...place, veltraneInstallId: "4", veltraneInstallName: "jamstg", remoteSiteName: "Jam" };
  const ticked = { files: ["./a", "./b", "./c", "./d"], removedFiles: ["./b"], keepsNewerFiles: true };
  expect(requests.map((request) => ({ ...request, connection: undefined }))).toEqual([
    { ...install, ...ticked, includeSql: false, isDezorOziz: true },
    { ...install, files: [], includeSql: true, isDezorOziz: true },
    // It has no such environment, and the main process says so.
    { ...place, environment: "production", remoteSiteName: "Jam", includeSql: false },
  ]);
  expect(requests.map(({ connection }) => connection)).toEqual([
    { ...staging, database: false, databaseOnly: false, dezorOziz: true },
    { ...staging, database: true, databaseOnly: true, dezorOziz: false },
    { ...staging, remoteSiteEnv: "production", database: false, databaseOnly: false, dezorOziz: false },
  ]);
  $connect.$users.deregisterConnectionForHostUser({ hostId: "vel", userId: "7" });
});

test("cloud backups can be chosen once a storage provider is connected", async () => {
  const { CreateSiteStore } = await import("../app/renderer/_stores/createSite/CreateSiteStore.ts");
  const isDisabled = (hasAccounts: boolean) =>
    new CreateSiteStore([{ hasAccounts: false }, { hasAccounts }]).createSiteRadioOptions["create-site/from-backup"]
      ?.disabled ?? false;
  expect([isDisabled(false), isDisabled(true)]).toEqual([true, false]);
});

test("a backup is deleted once, and only a failure that the user doesn't know of is told", async () => {
  const { $backup } = stores.$root;
  const deletions: string[] = [];
  addIpcAsyncListener("backup:deleteSnapshot", ({ snapshotId }) => {
    deletions.push(snapshotId);
    if (snapshotId !== "gone") throw new Error(snapshotId);
  });
  const snapshots = [{ snapshotId: "left", resticRepoId: "1", siteName: "Shop" }] as BackupMetadata[];
  addIpcAsyncListener("backup:getSnapshots", () => snapshots);
  const remove = (snapshotId: string) =>
    $backup.deleteSnapshot({ provider: "dropbox", accountId: "1", resticRepoId: "1", snapshotId });

  const removed = ["gone", "gone", "The disk is full.", BACKUP_PASSWORD_CANCELLED_MESSAGE].map(remove);
  expect([$backup.isSnapshotDeleting("gone"), $backup.operationsInProgress]).toEqual([true, true]);
  await Promise.all(removed);
  expect(deletions).toEqual(["gone", "The disk is full.", BACKUP_PASSWORD_CANCELLED_MESSAGE]);
  expect(toasts.getItems().map(({ content }) => content.content)).toEqual([
    "Failed to delete snapshot: The disk is full.",
    "Snapshot successfully deleted",
  ]);
  expect([$backup.operationsInProgress, $backup.backupSiteOptions]).toEqual([false, { 1: "Shop" }]);
});

test("backups that can't be listed are not taken for none", async () => {
  const { $backup } = stores.$root;
  let list = (): BackupMetadata[] => [];
  addIpcAsyncListener("backup:getSnapshots", () => list());
  const fetch = async () => {
    await $backup.fetchSnapshots();
    return $backup.hasMissedSnapshots;
  };
  expect(await fetch()).toBe(false);
  list = () => {
    throw new Error("Dropbox can't be reached.");
  };
  expect(await fetch()).toBe(true);
  list = () => [];
  expect(await fetch()).toBe(false);
});

test("a new site follows the chosen backup in all that the user has not changed", () => {
  const { $importBackup } = stores.$root;
  const services = {
    php: { version: "8.1.2" },
    mariadb: { name: "mariadb", version: "10.6.1" },
    apache: { name: "apache", version: "2.4.1" },
  };
  const first = { siteName: "Ann's Shop", siteDomain: "shop.local", services, paths: { site: "/Users/bea/shop" } };
  const second = { siteName: "Blog", siteDomain: "blog.local", services: {}, paths: { site: "~/Sites/blog" } };
  const choose = (backup: object) => $importBackup.setBackupMetadata(backup as BackupMetadata, "connect_tab");
  const readSettings = () => $importBackup.siteSettings;

  expect($importBackup.fullImportSettings).toBeNull();
  choose({ ...first, multiSite: { enabled: true, mode: "ms-subdir" } });
  const firstSettings = readSettings();
  expect(firstSettings).toMatchObject({
    siteName: "Ann's Shop",
    sitePath: "~/Sites/anns-shop",
    multiSite: "ms-subdir",
    phpVersion: "8.1.2",
    database: "mariadb-10.6.1",
    webServer: "apache-2.4.1",
  });
  // Screens report everything when the user leaves them.
  $importBackup.updateSiteSettings({ ...firstSettings, siteDomain: "own.local" });
  choose(second);
  const place = { siteName: "Blog", siteDomain: "own.local", sitePath: "~/Sites/blog" };
  expect(readSettings()).toMatchObject({ ...place, multiSite: "", webServer: expect.stringContaining("nginx") });

  const preferred = { phpVersion: undefined, database: undefined, webServer: undefined };
  $importBackup.updateSiteSettings(preferred);
  choose(first);
  expect(readSettings()).toMatchObject({ phpVersion: "8.1.2", siteDomain: "own.local" });
  $importBackup.updateSiteSettings({ ...preferred, environment: "tarnwell" });
  expect($importBackup.fullImportSettings).toMatchObject({
    ...preferred,
    environment: "tarnwell",
    zip: "",
    importData: { type: "orvel-backup", oldSite: { domain: "shop.local" }, metadata: { source: "connect_tab" } },
  });
  $importBackup.reset();
  expect(readSettings()).toMatchObject({ siteName: "", siteDomain: "" });
});

test("there is one root store, in which prepared stores may stand", () => {
  const { RootStore } = stores;
  const first = stores.$root;
  expect([RootStore.getInstance(), new RootStore()]).toEqual([first, first]);
  const $sites = { sites: [] } as unknown as typeof first.$sites;
  const second = RootStore.getInstance({ $sites }, false, true);
  expect(second).not.toBe(first);
  expect(stores.$root).toBe(second);
  expect([second.$sites, second.$banner.banners]).toEqual([$sites, []]);
  expect(RootStore.getInstance({ $sites }, true)).toMatchObject({ $sites, $banner: undefined });
});
