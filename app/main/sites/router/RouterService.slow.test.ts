import { once } from "node:events";
import { globSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs";
import { createServer, type IncomingMessage, request, type RequestListener, type Server } from "node:http";
import { request as requestSecurely } from "node:https";
import { type AddressInfo, createServer as createListener } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { text } from "node:stream/consumers";
import { setImmediate, setTimeout as delay } from "node:timers/promises";
import { fileURLToPath } from "node:url";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { WebSocket, WebSocketServer } from "ws";
import { findFreePorts } from "../../../../test/support/findFreePorts.ts";
import { connectBroadcast } from "../../../shared/ipc/sendIPCEvent.ts";
import type { Site } from "../../../shared/models/Site.ts";
import { processContext } from "../../../shared/processContext.ts";
import type { DesktopShell } from "../../../shell/shell.ts";
import { Messages } from "../../../shell/main/Messages.ts";
import { UserData } from "../../platform/app/UserData.ts";
import type { Env } from "../../platform/env.ts";
import { createServiceContainer } from "../../start/createServiceContainer.ts";
import type { Services } from "../../start/Services.ts";
import { VuzererorService } from "../servicePackages/VuzererorService.ts";
import { RouterService } from "./RouterService.ts";

const projectPath = fileURLToPath(new URL("../../../..", import.meta.url));

class Nginx extends VuzererorService {
  readonly serviceName = "nginx";
  readonly label = "Nginx";
  readonly binVersion = "1.22.1";
  override get bins() {
    const [nginx] = globSync("extraResources/vuzereror-services/nginx-*/bin/*/nginx", { cwd: projectPath });
    return { [process.platform]: { nginx: join(projectPath, nginx!) } };
  }
}

let folder: string;
let ports: number[];
let services: Services;
let router: RouterService;
let servers: Server[];
/** What the window is told of the router's trouble. */
let banners: string[];
const openExternal = vi.fn<DesktopShell["desktop"]["openExternal"]>();

beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), "orvel-router-"));
  processContext.shellPaths = {
    appPath: folder,
    resourcesPath: join(projectPath, "extraResources"),
    userDataPath: folder,
  };
  processContext.homePath = folder;
  ports = await findFreePorts(2);
  vi.stubEnv("ORVEL_ROUTER_PORTS", ports.join());
  globalThis.suppressHostsUpdate = true;
  servers = [];
  banners = [];

  const messages = new Messages();
  messages.on("showSiteBanner", (_event, { buttonText }) => banners.push(buttonText));
  messages.on("clearSiteBanner", () => banners.push("clear"));
  connectBroadcast({ toWindow: () => {}, toMainProcess: (channel, args) => messages.emitJson(channel, args) });
  const env = { hostsFilePath: join(folder, "hosts") } as Env;
  services = createServiceContainer({
    desktopShell: { messages, desktop: { openExternal } } as unknown as DesktopShell,
    env,
  }).services;
  services.vuzererorServices.registerService(Nginx, "nginx", "1.22.1");
  ({ router } = services);
  router.listen();
});
afterEach(async () => {
  await router.onDestroy();
  for (const server of servers) server.close().closeAllConnections();
  globalThis.localhostRouting = false;
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true });
});

/** Gives the site a web server of its own, which tells its name unless it gets another answer to give. */
async function addSite(domain: string, answer: RequestListener = (_request, response) => response.end(domain)) {
  const server = createServer(answer).listen(0, "127.0.0.1");
  await once(server, "listening");
  servers.push(server);
  const HTTP = [(server.address() as AddressInfo).port];
  storeSite(domain, { HTTP });
  return server;
}

/** Past all checks, as an old record or another program may have left it. */
function storeSite(domain: string, sitePorts: Record<string, number[]>): void {
  const sites = UserData.get<object>("sites", {});
  const nginx = { version: "1.22.1", type: "vuzereror", role: "http", ports: sitePorts };
  const site = { id: domain, name: domain, path: join(folder, "site"), domain, services: { nginx } };
  UserData.set("sites", { ...sites, [domain]: site });
  services.sendIPCEvent("updateSiteStatus", domain, "running");
}

/** Opens a page as a browser does that trusts the site's certificate. */
async function open(domain: string, isSecure = false): Promise<IncomingMessage> {
  const options = { host: "127.0.0.1", agent: false, headers: { host: domain } };
  const ca = () => readFileSync(join(RouterService.certPaths, `${domain}.crt`));
  const opened = isSecure
    ? requestSecurely({ ...options, port: ports[1], servername: domain, ca: ca() })
    : request({ ...options, port: ports[0] });
  const [response] = (await once(opened.end(), "response")) as [IncomingMessage];
  return response;
}
const read = async (domain: string, isSecure?: boolean) => await text(await open(domain, isSecure));

const readPid = () => readFileSync(join(RouterService.runPath, "logs", "nginx.pid"), "utf8");

test("each domain leads to its own site, and a change drops nobody", async () => {
  let finish = () => {};
  await addSite("one.local", (_request, response) => {
    response.write("begin ");
    finish = () => response.end("end");
  });
  await addSite("www.two.local", ({ headers }, response) =>
    response.end(`two ${headers["x-forwarded-proto"] as string}`),
  );
  await router.restart();
  const pid = readPid();
  expect([await read("two.local"), await read("www.two.local", true)]).toEqual(["two http", "two https"]);
  expect((await open("three.local")).statusCode).toBe(404);

  const download = await open("one.local");
  await addSite("three.local");
  await router.restart();
  expect([await read("three.local"), await read("three.local", true)]).toEqual(["three.local", "three.local"]);
  finish();
  expect(await text(download)).toBe("begin end");
  expect(readPid()).toBe(pid);
  expect(new Set(banners)).toEqual(new Set(["clear"]));
});

// Only here is the whole of 127.0.0.0/8 this machine, so one of its addresses can stand for another machine.
test.runIf(process.platform === "linux")("other machines reach no site", async () => {
  await addSite("one.local");
  await router.restart();
  const askFrom = async (localAddress: string) => {
    const options = { host: "127.0.0.1", port: ports[0], localAddress, headers: { host: "one.local" } };
    const [response] = (await once(request(options).end(), "response")) as [IncomingMessage];
    return [response.statusCode, (await text(response)).includes("one.local")];
  };
  expect([await askFrom("127.0.0.1"), await askFrom("127.0.0.2")]).toEqual([
    [200, true],
    [403, false],
  ]);
});

test("while a site does not run, whoever takes its port gets none of its visitors", async () => {
  await addSite("one.local");
  await router.restart();
  services.sendIPCEvent("siteStopped:before", { id: "one.local" } as Site);
  expect([(await open("one.local")).statusCode, (await open("one.local", true)).statusCode]).toEqual([503, 503]);
  services.sendIPCEvent("siteStarted", { id: "one.local" } as Site);
  expect(await read("one.local", true)).toBe("one.local");
});

test("as long as a domain does not lead to its site, its pages are opened at the site's port", async () => {
  await addSite("One.local");
  const { httpPort } = services.siteData.getSite("One.local")!;
  await services.browserManager.openInBrowser("http://one.local/wp-admin/?a=1#b");
  writeFileSync(join(folder, "hosts"), "127.0.0.1 one.local www.one.local\n::1 one.local www.one.local\n");
  await services.browserManager.openInBrowser("http://one.local/");
  await services.browserManager.openInBrowser("https://elsewhere.example/");
  expect(openExternal.mock.calls.flat()).toEqual([
    `http://localhost:${httpPort}/wp-admin/?a=1#b`,
    "http://one.local/",
    "https://elsewhere.example/",
  ]);
});

test("a restart writes only what has changed, and asked for again and again it runs twice", async () => {
  await addSite("one.local");
  await addSite("two.local");
  await router.restart();
  const readTimes = () =>
    Object.fromEntries(
      readdirSync(RouterService.confPath).map((name) => [name, statSync(join(RouterService.confPath, name)).mtimeMs]),
    );
  const times = readTimes();
  banners = [];
  const first = router.restart();
  await setImmediate();
  await Promise.all([first, router.restart(), router.restart(), router.restart()]);
  expect(banners).toEqual(["clear", "clear"]);
  expect(readTimes()).toEqual(times);

  services.siteData.deleteSite("one.local");
  await router.restart();
  const { "nginx.conf": mainFile, "route.one.local.conf": _route, ...others } = times;
  expect(readTimes()).toEqual({ ...others, "nginx.conf": expect.any(Number) as number });
  expect(readTimes()["nginx.conf"]).not.toBe(mainFile);
  expect((await open("one.local")).statusCode).toBe(404);
});

test("a domain of which only the case has changed still leads to its site", async () => {
  await addSite("One.local");
  await router.restart();
  services.siteData.deleteSite("One.local");
  await addSite("one.local");
  await router.restart();
  expect(await read("one.local")).toBe("one.local");
});

test("a site that the router can't take leaves the others alone", async () => {
  await addSite("good.local");
  await addSite("plain.local");
  // Nothing can be written where its certificate belongs.
  mkdirSync(join(RouterService.certPaths, "plain.local.crt", "x"), { recursive: true });
  storeSite("bad.local; } server {", { HTTP: [1] });
  storeSite("../../bad", { HTTP: [1] });
  storeSite("portless.local", {});
  storeSite(`${"long.".repeat(46)}local`, { HTTP: [1] });
  storeSite("GOOD.local", { HTTP: [1] });
  storeSite("127.0.0.1", { HTTP: [1] });
  await router.restart();
  expect([await read("good.local", true), await read("plain.local")]).toEqual(["good.local", "plain.local"]);
  const secure = { host: "127.0.0.1", port: ports[1], servername: "plain.local", rejectUnauthorized: false };
  await expect(once(requestSecurely(secure).end(), "response")).rejects.toThrow("unrecognized name");
  const routes = readdirSync(RouterService.confPath).filter((name) => name.startsWith("route."));
  expect(routes.toSorted()).toEqual([
    "route.127.0.0.1.conf",
    "route.good.local.conf",
    expect.stringMatching(/^route\.long\./),
    "route.plain.local.conf",
  ]);
});

test("a taken port is shown at once, and forgotten when it becomes free", async () => {
  await addSite("one.local");
  const other = createListener().listen(ports[0], "127.0.0.1");
  await once(other, "listening");
  const startMs = performance.now();
  await router.restart();
  expect(performance.now() - startMs).toBeLessThan(3000);
  expect(banners).toEqual(["clear", "Use localhost"]);
  other.close();
  await expect.poll(() => banners.at(-1)).toBe("clear");
  expect(await read("one.local")).toBe("one.local");
});

test("however long nginx tries to get a taken port, people read what is wrong", async () => {
  await addSite("one.local");
  const other = createListener().listen(ports[0], "127.0.0.1");
  await once(other, "listening");
  await router.restart();
  const now = performance.now.bind(performance);
  const clock = vi.spyOn(performance, "now").mockImplementation(() => now() + 20_000);
  // The other program may leave a question open for a second.
  await delay(1500);
  clock.mockRestore();
  expect(new Set(banners)).toEqual(new Set(["clear", "Use localhost"]));
  other.close();
});

test("the last wish counts, and a restart that nobody waits for tells the user when it fails", async () => {
  await addSite("one.local");
  const first = router.restart();
  await setImmediate();
  void router.restart();
  void router.stop();
  await Promise.all([first, router.restart()]);
  expect(await read("one.local")).toBe("one.local");

  processContext.shellPaths!.resourcesPath = folder;
  services.sendIPCEvent("routerService:restart");
  await expect.poll(() => banners.at(-1)).toBe("Retry");
});

test("with localhost routing nothing runs or is written, and the way back works", async () => {
  await addSite("one.local");
  await router.restart();
  const { sendIPCEvent, userData } = services;
  userData.set("router", { mode: "standard", other: 1 });
  const moves = vi.fn<() => void>();
  services.desktopShell.messages.on("changeSiteDomainToHost", moves);

  sendIPCEvent("useLocalhostRouting");
  expect(userData.get("router")).toEqual({ mode: "localhost", other: 1 });
  await expect.poll(() => open("one.local").catch(String)).toContain("ECONNREFUSED");
  expect(moves).toHaveBeenCalledOnce();
  rmSync(RouterService.confPath, { recursive: true });
  await router.restart();
  expect(() => readdirSync(RouterService.confPath)).toThrow("ENOENT");

  sendIPCEvent("setRoutingMode", "standard");
  await expect.poll(() => read("one.local")).toBe("one.local");
  expect(moves).toHaveBeenCalledOnce();
});

test("large headers and sockets pass through", async () => {
  const cookie = "x".repeat(30_000);
  const server = await addSite("one.local", (_request, response) => response.setHeader("set-cookie", cookie).end());
  new WebSocketServer({ server }).on("connection", (socket) => socket.send("hello"));
  await router.restart();
  const options = { host: "127.0.0.1", port: ports[0], headers: { host: "one.local" }, maxHeaderSize: 64_000 };
  const [response] = (await once(request(options).end(), "response")) as [IncomingMessage];
  expect(response.headers["set-cookie"]).toEqual([cookie]);

  const socket = new WebSocket(`ws://127.0.0.1:${ports[0]}`, { headers: { host: "one.local" } });
  const [message] = (await once(socket, "message")) as [Buffer];
  expect(message.toString()).toBe("hello");
  socket.terminate();
});
