import { spawnSync } from "node:child_process";
import { EventEmitter, once } from "node:events";
import { chmodSync, existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs";
import { createServer, type Server } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import { createClient } from "graphql-ws";
import { afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { WebSocket } from "ws";
import { canBecomeAnother, listenAsAnother } from "../../../../test/support/listenAsAnother.ts";
import { takePorts } from "../../../../test/support/takePorts.ts";
import type { SiteStatus } from "../../../shared/constants/siteStatuses.ts";
import { connectBroadcast } from "../../../shared/ipc/sendIPCEvent.ts";
import { connectSiteRegistry, type Site } from "../../../shared/models/Site.ts";
import { HooksMain } from "../../../shared/hooks/HooksMain.ts";
import { processContext } from "../../../shared/processContext.ts";
import type { SiteJSON } from "../../../shared/types/SiteJSON.ts";
import type { DesktopShell } from "../../../shell/shell.ts";
import type { Env } from "../../platform/env.ts";
import type { Process, ProcessOptions } from "../../platform/processes/Process.ts";
import { createServiceContainer } from "../../start/createServiceContainer.ts";
import type { Services } from "../../start/Services.ts";
import { VuzererorService } from "../servicePackages/VuzererorService.ts";
import { SiteProcessManagerService } from "./SiteProcessManagerService.ts";

let folder: string;
let services: Services;
let processManager: SiteProcessManagerService;
/** What happened to the sites, in order. */
let log: string[];
/** What the services of each site are started with. */
let webServer: () => ProcessOptions[];
let database: ProcessOptions;
let isDatabaseDead: boolean;
/** Add-ons stay until the process ends. */
let isAddonBroken = false;
/** Where the web servers seem to listen. Without it, they have to do so at their port. */
let webSocket: string | null;
let listener: Server;
/** What a site's start finds to download. */
let downloads: string[];

const showErrorBox = vi.fn<(title: string, content: string) => void>();
const restartRouter = vi.fn<() => Promise<void>>(async () => void log.push("router"));
const track = vi.fn<(status?: string) => void>();

/** A server that leaves its name and its process id. */
const runForever = (name: string): ProcessOptions => ({
  name,
  binPath: "/bin/sh",
  args: ["-c", `echo ${name} $$ >> '${join(folder, "servers")}'; exec sleep 60`],
});

class WebServer extends VuzererorService {
  readonly serviceName = "apache";
  readonly label = "Apache";
  readonly binVersion = "2.4.57";
  override get requiredPorts() {
    return { HTTP: 1 };
  }
  override get socket() {
    return webSocket;
  }
  override start() {
    return webServer();
  }
}

class Php extends VuzererorService {
  readonly serviceName = "php";
  readonly label = "PHP";
  readonly binVersion = "8.2.10";
  override start() {
    return [];
  }
}

class MailCatcher extends VuzererorService {
  readonly serviceName = "mailpit";
  readonly label = "Mailpit";
  readonly binVersion = "1.0.0";
  override start() {
    return [{ binPath: "/bin/sh", args: ["-c", "echo address already in use 127.0.0.1:10003 >&2; exit 1"] }];
  }
}

class Database extends VuzererorService {
  readonly serviceName = "mariadb";
  readonly label = "MariaDB";
  readonly binVersion = "10.11.4";
  override get requiredPorts() {
    return { MYSQL: 1 };
  }
  override get bins() {
    return { [process.platform]: { mysqldump: join(folder, "mysqldump") } };
  }
  override start() {
    return [database];
  }
  async waitForDB() {
    while (!isDatabaseDead && !existsSync(join(folder, "database-is-up"))) await delay(10);
    return !isDatabaseDead;
  }
}

beforeAll(async () => {
  process.env.ORVEL_FIRST_SITE_PORT = String((await takePorts()).first);
});
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "orvel-sites-"));
  processContext.shellPaths = { appPath: folder, resourcesPath: folder, userDataPath: folder };
  processContext.homePath = folder;
  writeFileSync(join(folder, "mysqldump"), "#!/bin/sh\necho dump\n");
  chmodSync(join(folder, "mysqldump"), 0o755);
  log = [];
  writeFileSync(join(folder, "servers"), "");
  writeFileSync(join(folder, "database-is-up"), "");
  isDatabaseDead = false;
  webServer = () => [runForever("apache")];
  database = runForever("mysqld");
  webSocket = join(folder, "web.sock");
  listener = createServer().listen(webSocket);
  downloads = [];
  vi.clearAllMocks();
  globalThis.quitFlags = { willQuitApp: false };

  const events = new EventEmitter();
  const messages = {
    on: (channel: string, listener: (...args: unknown[]) => void) => events.on(channel, listener),
    emitJson: (channel: string, args: string) => events.emit(channel, null, ...(JSON.parse(args) as unknown[])),
  };
  class Notification {
    constructor({ title }: { title: string }) {
      log.push(title);
    }
    show() {}
  }
  const desktopShell = { messages, dialogs: { showErrorBox }, Notification } as unknown as DesktopShell;
  connectBroadcast({ toWindow: () => {}, toMainProcess: messages.emitJson });
  const container = createServiceContainer({ desktopShell, env: {} as Env });
  const { siteData, vuzererorServices } = container.services;
  connectSiteRegistry((id) => siteData.getSite(id));
  vuzererorServices.registerService(WebServer, "apache", "2.4.57");
  vuzererorServices.registerService(Php, "php", "8.2.10");
  vuzererorServices.registerService(Database, "mariadb", "10.11.4");
  Object.assign(vuzererorServices, { maybeDownload: async () => downloads.map((label) => ({ label })) });

  services = container.services;
  const substitutes = {
    analyticsV2: { value: { trackEventWithStatus: () => track } },
    router: { value: { restart: restartRouter } },
  };
  processManager = new SiteProcessManagerService(Object.create(services, substitutes) as Services);
  siteData.listen();
  processManager.listen();
  for (const channel of ["siteStarted", "siteStopped"]) {
    messages.on(channel, (_event, site) => log.push(`${(site as Site).id} ${channel}`));
  }
  messages.on("updateSiteStatus", (_event, siteId, status) => log.push(`${siteId as string} ${status as SiteStatus}`));
});
afterEach(async () => {
  await processManager.onDestroy();
  listener.close();
  rmSync(folder, { recursive: true });
});

function addSite(id = "shop"): Site {
  const site: SiteJSON = {
    id,
    name: id,
    domain: `${id}.local`,
    path: join(folder, id),
    mysql: { database: "local", user: "root", password: "vkqz" },
    services: {
      apache: { version: "2.4.57", role: "http" },
      mariadb: { version: "10.11.4", role: "db" },
      php: { version: "8.2.10", role: "php" },
    },
  };
  mkdirSync(join(site.path!, "app", "public"), { recursive: true });
  services.siteData.addSite(id, site);
  return services.siteData.getSite(id)!;
}

/** The names of all servers that run, whoever knows of them. */
function running(): string[] {
  const lines = readFileSync(join(folder, "servers"), "utf8").split("\n").filter(Boolean);
  const runs = (line: string) => spawnSync("ps", ["-p", line.split(" ")[1]!]).status === 0;
  return lines
    .filter(runs)
    .map((line) => line.split(" ")[0]!)
    .toSorted();
}

const readDump = (site: Site) => readFileSync(join(site.paths.sql, "local.sql"), "utf8");

test("a site starts with ports of its own and stops with a dump", async () => {
  const site = addSite();
  expect(processManager.getSiteStatus(site)).toBe("halted");
  await processManager.start(site, false);
  expect(processManager.getSiteStatus(site)).toBe("running");
  await expect.poll(running).toEqual(["apache", "mysqld"]);
  const { apache, mariadb } = services.siteData.getSite("shop")!.services;
  expect(new Set([apache!.ports!.HTTP![0], mariadb!.ports!.MYSQL![0]]).size).toBe(2);

  const attached = { name: "adminer", childProcess: null, stop: vi.fn<() => Promise<void>>() };
  processManager.attachProcess(site, attached as unknown as Process);
  await processManager.stop(site);
  expect(attached.stop).toHaveBeenCalled();
  expect(running()).toEqual([]);
  expect(readDump(site)).toBe("dump\n");
  expect(log).toEqual(["router", "shop siteStarted", "shop stopping", "shop halted", "shop siteStopped"]);
  expect(() => processManager.attachProcess(site, attached as unknown as Process)).toThrow("Site is not running.");
});

test("a start keeps other users out of the site, until its owner lets them in again", async () => {
  const site = addSite();
  const dump = join(site.paths.sql, "local.sql");
  const readModes = () => [site.longPath, dump].map((path) => (statSync(path).mode & 0o777).toString(8));
  mkdirSync(site.paths.sql, { recursive: true });
  writeFileSync(dump, "old");
  chmodSync(dump, 0o644);
  chmodSync(site.longPath, 0o755);
  await processManager.start(site);
  expect(readModes()).toEqual(["700", "600"]);
  await processManager.stop(site);
  chmodSync(site.longPath, 0o755);
  await processManager.start(site);
  expect(readModes()).toEqual(["755", "600"]);
});

test("a stop whose dump fails tells people, and stops the site all the same", async () => {
  const site = addSite();
  await processManager.start(site);
  writeFileSync(join(folder, "mysqldump"), "#!/bin/sh\necho No room >&2; exit 2\n");
  await processManager.stop(site);
  expect(running()).toEqual([]);
  expect(showErrorBox.mock.calls).toEqual([[expect.stringContaining('"shop"'), expect.stringContaining("No room")]]);
});

test("a site that is started twice runs once, and a stop waits for the start", async () => {
  const site = addSite();
  await Promise.all([processManager.start(site), processManager.start(site)]);
  await expect.poll(running).toEqual(["apache", "mysqld"]);
  log = [];
  await Promise.all([processManager.start(site), processManager.stop(site, { updateStatus: true })]);
  expect(running()).toEqual([]);
  const statuses = log.filter((line) => !/site|router/.test(line)).join(", ");
  expect(statuses).toBe("shop starting, shop running, shop stopping, shop halted");
});

test("a start that fails leaves nothing running and is shown, also within a restart", async () => {
  const site = addSite();
  webServer = () => [runForever("apache"), { binPath: null as unknown as string }];
  const hasProcesses: boolean[] = [];
  services.desktopShell.messages.on("updateSiteStatus", () =>
    hasProcesses.push(processManager.hasRunningProcess(site)),
  );
  await expect(processManager.start(site)).rejects.toThrow("Invalid binPath");
  expect(hasProcesses).toEqual([false, false]);
  expect(running()).toEqual([]);
  expect(showErrorBox.mock.calls).toEqual([
    ["Uh-oh! Unable to start site.", expect.stringContaining("Invalid binPath")],
  ]);

  await expect(processManager.startQuietly(site, false)).rejects.toThrow("Invalid binPath");
  expect(showErrorBox).toHaveBeenCalledOnce();

  log = [];
  await processManager.restart(site);
  expect(log).toEqual(["shop restarting", "shop siteStopped", "router", "shop halted", "shop stalled"]);
  expect(showErrorBox).toHaveBeenCalledTimes(2);
  expect(track.mock.calls).toEqual([["start"], ["failure"]]);
});

test("people who have deleted a site before its turn to start hear nothing of it", async () => {
  const site = addSite();
  const deletion = services.siteQueue.run(site.id, async () => services.siteData.deleteSite(site.id));
  await expect(processManager.start(site)).rejects.toThrow("shop");
  await deletion;
  expect(showErrorBox).not.toHaveBeenCalled();
});

test("a site without a folder, as people write them into the file, starts nowhere else", async () => {
  services.userData.set("sites", { shop: { id: "shop", name: "Shop" } });
  await expect(processManager.start(services.siteData.getSite("shop")!)).rejects.toThrow("has no folder");
  expect(running()).toEqual([]);
});

test("a site whose folder is missing does not start, and no folder comes in its place", async () => {
  const site = addSite();
  await processManager.start(site);
  rmSync(site.longPath, { recursive: true });
  const message = `The folder of the site "shop" is missing: ${site.longPath}`;
  await expect(processManager.start(site)).rejects.toThrow(message);
  await processManager.restart(site);
  expect(showErrorBox.mock.calls.map(([, content]) => content.includes(message))).toEqual([true, true]);
  expect(running()).toEqual([]);
  expect(existsSync(site.longPath)).toBe(false);
});

test("a site does not start in the folder of a drive that is not there, whatever an earlier start has left in it", async () => {
  const site = addSite();
  rmSync(site.paths.webRoot, { recursive: true });
  mkdirSync(site.paths.logs);
  await expect(processManager.start(site)).rejects.toThrow(`is empty: ${site.longPath}`);
  expect(running()).toEqual([]);
});

test("a site whose PHP is missing and can't be downloaded is stalled, and people learn what is missing", async () => {
  const site = addSite();
  const php = { version: "7.4.0", role: "php" as const };
  services.siteData.updateSite("shop", { services: { ...site.services, php } });
  // Like nginx, which can't run without PHP.
  listener.close();
  webServer = () => [{ binPath: "/gone" }];
  await processManager.start(site);
  await expect.poll(() => processManager.getSiteStatus(site)).toBe("stalled");
  expect(showErrorBox.mock.calls).toEqual([['Uh-oh! The site "shop" does not work.', "PHP 7.4.0 is not available."]]);
});

test.each([
  ["can't run", { name: "mysqld", binPath: "/gone" }, "MariaDB does not run."],
  ["never answers", { name: "mysqld", binPath: "/bin/sleep", args: ["60"] }, "MariaDB does not answer."],
])("a site does not count as running when its database %s", async (fault, options, message) => {
  database = options;
  isDatabaseDead = fault === "never answers";
  rmSync(join(folder, "database-is-up"));
  const site = addSite();
  await expect(processManager.start(site)).rejects.toThrow(`${message} Its log is in ${site.paths.logs}`);
  expect(processManager.getSiteStatus(site)).toBe("halted");
  expect(processManager.hasRunningProcess(site)).toBe(false);
});

const complain =
  "echo 'Syntax error on line 3 of httpd.conf:' >&2; echo \"Invalid command 'Lisen'\" >&2; echo Bye. >&2";
test.each([
  [
    "ends again and again",
    { binPath: "/bin/sh", args: ["-c", complain] },
    `\n\nSyntax error on line 3 of httpd.conf:\nInvalid command 'Lisen'`,
  ],
  [
    "may not write its log",
    {
      binPath: "/bin/sh",
      args: ["-c", "echo 'x.log: Permission denied (13)' >&2; echo 'ERROR: It failed' >&2; exit 1"],
    },
    "\n\nx.log: Permission denied (13)",
  ],
  ["can't be run at all", { binPath: "/gone" }, ""],
])("a site whose web server %s is stalled, and the user learns why once", async (_case, broken, complaint) => {
  const onError = vi.fn<(standardError: string) => void>();
  listener.close();
  webServer = () => [{ ...broken, onError }];
  const site = addSite();
  const reason = `Apache does not run. Its log is in ${join(site.paths.logs, "apache")}.${complaint}`;
  await expect(processManager.start(site)).rejects.toThrow(reason);
  expect(processManager.getSiteStatus(site)).toBe("stalled");
  expect(running()).toEqual(["mysqld"]);
  await delay(1000);
  expect(showErrorBox.mock.calls).toEqual([["Uh-oh! Unable to start site.", reason]]);
  expect(onError).toHaveBeenCalled();

  await expect(processManager.startQuietly(site, false)).rejects.toThrow(reason);
  expect([processManager.getSiteStatus(site), running()]).toEqual(["halted", []]);

  await processManager.start(site).catch(() => {});
  listener = createServer().listen(webSocket);
  webServer = () => [runForever("apache")];
  await processManager.restart(site);
  expect(processManager.getSiteStatus(site)).toBe("running");
  expect(readDump(site)).toBe("dump\n");
  await processManager.stop(site);
  expect(running()).toEqual([]);
  expect(processManager.getSiteStatus(site)).toBe("halted");
});

test("a web server that is given up later leaves its site stalled", async () => {
  webServer = () => [{ binPath: "/bin/false" }];
  const site = addSite();
  await processManager.start(site);
  await expect.poll(() => processManager.getSiteStatus(site)).toBe("stalled");
  expect(showErrorBox.mock.calls).toEqual([
    [`Uh-oh! The site "shop" does not work.`, expect.stringContaining("Apache does not run.")],
  ]);
});

test("a site runs on when an add-on or the router fails", async () => {
  const site = addSite();
  HooksMain.addAction("siteStarted", () => {
    if (isAddonBroken) throw new Error("No such table.");
  });
  isAddonBroken = true;
  restartRouter.mockRejectedValueOnce(new Error("The port 80 is taken."));
  await processManager.start(site);
  isAddonBroken = false;
  expect(processManager.getSiteStatus(site)).toBe("running");
  expect(showErrorBox.mock.calls).toEqual([
    ["Uh-oh! Unable to restart the router.", "The port 80 is taken."],
    ['Uh-oh! The site "shop" runs, but an add-on has failed.', "No such table."],
  ]);
});

test("while the list of sites is damaged, running sites can be stopped, and people learn of it once", async () => {
  const [shop] = [addSite(), addSite("other")];
  await processManager.startSites(["shop", "other"]);
  writeFileSync(join(folder, "sites.json"), "{");
  await processManager.stopSites(["shop"]);
  expect(processManager.getSiteStatuses()).toEqual({ shop: "halted", other: "running" });
  await processManager.stopAllSites();
  expect(running()).toEqual([]);
  expect(readDump(shop)).toBe("dump\n");
  expect(showErrorBox.mock.calls).toEqual([
    ["Uh-oh! Unable to read the list of sites.", expect.stringContaining("sites.json does not hold valid JSON.")],
  ]);
});

test("a site whose port is taken waits for it, and takes another when it does not come free", async () => {
  const site = addSite();
  await processManager.start(site);
  await processManager.stop(site);
  const { httpPort } = services.siteData.getSite("shop")!;
  const other = createServer().listen(httpPort, "127.0.0.1");
  await once(other, "listening");
  setTimeout(() => other.close(), 300);
  await processManager.start(site);
  expect(services.siteData.getSite("shop")!.httpPort).toBe(httpPort);

  await processManager.stop(site);
  const lasting = createServer().listen(httpPort, "127.0.0.1");
  await once(lasting, "listening");
  await processManager.start(site);
  expect(services.siteData.getSite("shop")!.httpPort).toBeGreaterThan(httpPort!);
  lasting.close();
});

test.runIf(canBecomeAnother)("a site moves on when another person takes its port just before its server", async () => {
  const ports: number[] = [];
  let other: Disposable | undefined;
  webSocket = null;
  webServer = () => {
    const { httpPort } = services.siteData.getSite("shop")!;
    ports.push(httpPort!);
    other ??= listenAsAnother(httpPort!);
    return [{ binPath: "php", args: ["-S", `127.0.0.1:${httpPort}`] }];
  };
  await processManager.start(addSite());
  other![Symbol.dispose]();
  expect(processManager.getSiteStatus({ id: "shop" })).toBe("running");
  expect([ports.length, services.siteData.getSite("shop")!.httpPort]).toEqual([2, ports[1]]);
  expect(ports[1]).toBeGreaterThan(ports[0]!);
  expect(showErrorBox).not.toHaveBeenCalled();
});

test("a web server that ends right after its first answer comes back without a second start of the site", async () => {
  let starts = 0;
  webSocket = null;
  webServer = () => {
    starts++;
    const { httpPort } = services.siteData.getSite("shop")!;
    const script = `$server = stream_socket_server("tcp://127.0.0.1:${httpPort}");
      if (!file_exists("${folder}/came")) exit(touch("${folder}/came") && stream_socket_accept($server) && fclose($server));
      sleep(60);`;
    return [{ binPath: "php", args: ["-r", script] }];
  };
  await processManager.start(addSite());
  expect([starts, processManager.getSiteStatus({ id: "shop" })]).toEqual([1, "running"]);
});

test("of several sites those that can start do", async () => {
  const ids = [addSite("a").id, "gone", addSite("b").id];
  await expect(processManager.startSites(ids)).rejects.toThrow("gone");
  expect(restartRouter).toHaveBeenCalled();
  expect(processManager.getSiteStatuses()).toEqual({ a: "running", b: "running" });
  // Whoever uses a site that runs keeps its servers.
  const readStarts = () => readFileSync(join(folder, "servers"), "utf8");
  // Each server leaves its line a little later.
  const starts = await vi.waitUntil(() => readStarts().split("\n").length > 4 && readStarts(), 20_000);
  await processManager.startSites(["a", "b"]);
  expect(readStarts()).toBe(starts);
  await processManager.stopAllSites();
  expect(running()).toEqual([]);
  expect(processManager.getSiteStatuses()).toEqual({ a: "halted", b: "halted" });
  expect(log.at(-1)).toBe("Sites Stopped");
});

test("a service whose package came in another version is swapped after the start, and only once", async () => {
  const site = addSite();
  downloads = ["PHP 8.1.29", "PHP 8.1.29", "Apache 2.4.60"];
  const swaps: Promise<unknown>[] = [];
  services.desktopShell.messages.on("SiteProvisionerService:swapServiceMain", (_event, _site, ...swap: unknown[]) => {
    swaps.push(services.siteQueue.run("shop", async () => log.push(swap.join(" "))));
  });
  await processManager.start(site);
  await Promise.all(swaps);
  expect(log.slice(-2)).toEqual(["php php 8.1.29", "http apache 2.4.60"]);

  // As a swap does that has failed.
  await processManager.start(site);
  expect(swaps).toHaveLength(2);
});

test("a start that the application's end interrupts leaves nothing behind, and asks no database too early", async () => {
  const site = addSite();
  rmSync(join(folder, "database-is-up"));
  const comeUp = "trap 'echo early 1 >> servers' TERM; sleep 0.3; trap - TERM; touch database-is-up; exec sleep 60";
  database = { name: "mysqld", binPath: "/bin/sh", args: ["-c", comeUp], cwd: folder };
  const starts = Promise.allSettled([processManager.start(site), processManager.start(site)]);
  await expect.poll(() => processManager.hasRunningProcess(site)).toBe(true);
  globalThis.quitFlags.willQuitApp = true;
  await processManager.onDestroy();
  expect((await starts)[1]).toMatchObject({ reason: { message: "The application is quitting." } });
  expect(readFileSync(join(folder, "servers"), "utf8")).not.toContain("early");
  expect(running()).toEqual([]);
  expect(showErrorBox).not.toHaveBeenCalled();
});

test("clients start and stop sites over GraphQL and follow their statuses", async () => {
  addSite();
  await services.graphql.start();
  const { url, subscriptionUrl, authToken } = globalThis.graphqlConnectionInfo!;
  const client = createClient({
    url: subscriptionUrl,
    webSocketImpl: WebSocket,
    connectionParams: { authToken: `Bearer ${authToken}` },
  });
  const changes = client.iterate({ query: "subscription { siteStatusChanged { name status services { name } } }" });
  const first = changes.next();
  await client.iterate({ query: "{ _empty }" }).next();

  const ask = async (query: string) => {
    const headers = { authorization: `Bearer ${authToken}` };
    const response = await fetch(url, { method: "POST", headers, body: JSON.stringify({ query }) });
    return (await response.json()) as unknown;
  };
  expect(await ask(`mutation { startSite(id: "shop") { status } }`)).toEqual({
    data: { startSite: { status: "running" } },
  });
  expect(await first).toMatchObject({ value: { data: { siteStatusChanged: { name: "shop", status: "starting" } } } });
  expect(await changes.next()).toMatchObject({ value: { data: { siteStatusChanged: { status: "running" } } } });
  expect(await ask(`mutation { stopAllSites stopSite(id: "gone") { id } }`)).toMatchObject({
    data: { stopAllSites: true, stopSite: null },
    errors: [{ message: `There is no site with the id "gone".` }],
  });
  expect(await ask("{ sites { status } }")).toEqual({ data: { sites: [{ status: "halted" }] } });
  await client.dispose();
  await services.graphql.onDestroy();
});

// Sites have the mail catcher from here on.
test("a site runs on without its mail catcher, and people learn why", async () => {
  services.vuzererorServices.registerService(MailCatcher, "mailpit", "1.0.0");
  const site = addSite();
  await processManager.start(site);
  await expect
    .poll(() => showErrorBox.mock.calls)
    .toEqual([
      ['Uh-oh! The site "shop" runs, but without Mailpit.', expect.stringContaining("already in use 127.0.0.1:10003")],
    ]);
  expect(processManager.getSiteStatus(site)).toBe("running");
});
