import { once } from "node:events";
import { cpSync, existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { createServer, type RequestListener } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { create } from "tar";
import { afterAll, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { endpoints } from "../../../shared/constants/endpoints.ts";
import { getLogger } from "../../../shared/logging.ts";
import { processContext } from "../../../shared/processContext.ts";
import type { AddonRecord } from "../../../shared/types/AddonRecord.ts";
import type { AppState } from "../../../shared/types/AppState.ts";
import { HttpGateway } from "../http/HttpGateway.ts";
import type { Services } from "../../start/Services.ts";
import { AddonFolder } from "./AddonFolder.ts";
import { AddonInstallerService } from "./AddonInstallerService.ts";
import { readAddon } from "./readAddon.ts";

let answer: RequestListener;
let requestCount: number;
const server = createServer((request, response) => {
  requestCount++;
  answer(request, response);
});
let folder: string;
let userData: string;
let addons: string;
let state: Pick<AppState, "addons" | "enabledAddons" | "addonStatuses" | "updatedAddons">;
let failures: { title: string; message: string }[];
/** What happened to the statuses and what else was done, in this order. */
let events: unknown[];
let installer: AddonInstallerService;

beforeAll(async () => {
  await once(server.listen(0, "127.0.0.1"), "listening");
  endpoints.downloads = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
});
afterAll(() => {
  server.closeAllConnections();
  server.close();
});

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "orvel-installer-"));
  userData = join(folder, "user");
  addons = join(userData, "addons");
  mkdirSync(addons, { recursive: true });
  writeFileSync(join(userData, "sites.json"), "{}");
  processContext.shellPaths = { appPath: folder, resourcesPath: folder, userDataPath: userData };
  processContext.orvelVersion = "10.2.0";
  globalThis.quitFlags = { willQuitApp: false };

  [failures, events, requestCount] = [[], [], 0];
  state = { addons: [], enabledAddons: {}, addonStatuses: {}, updatedAddons: [] };
  installer = new AddonInstallerService({
    analyticsV2: { trackEvent: (name: string) => events.push(name) },
    appState: {
      getState: () => state,
      setState: (changes: Partial<AppState>) => {
        Object.assign(state, changes);
        if (changes.addonStatuses) events.push(changes.addonStatuses);
      },
    },
    desktopShell: {
      app: { relaunch: () => events.push("relaunch"), quit: () => {} },
      desktop: { trashItem: async (path: string) => events.push(`trash ${path}`) },
      messages: { on() {}, handle() {} },
    },
    errorHandler: {
      tell: ({ title, error }: { title: string; error: Error }) => failures.push({ title, message: error.message }),
    },
    httpGateway: new HttpGateway({}),
    orvelLogger: getLogger({}),
    sendIPCEvent: () => {},
    userData: { get: (_name: string, defaults: unknown) => defaults, set: () => true },
  } as unknown as Services);
  return () => rmSync(folder, { recursive: true });
});

const tool = { name: "@maker/tool", productName: "Tool", version: "2.0.0", main: "main.js" };

/** Packs an add-on. `files` are further files, by path. */
async function pack(manifest: object, { gzip = true, files = {} as Record<string, string> } = {}): Promise<string> {
  const source = mkdtempSync(join(folder, "source-"));
  const contents = { "package/package.json": JSON.stringify(manifest), "package/main.js": "", ...files };
  for (const [path, text] of Object.entries(contents)) {
    mkdirSync(dirname(join(source, path)), { recursive: true });
    writeFileSync(join(source, path), text);
  }
  const archive = join(source, "archive.tgz");
  await create({ cwd: source, gzip, file: archive }, readdirSync(source));
  return archive;
}

/** Puts version 1.0.0 of the add-on where the loader has found it. */
function installTool(repo = addons): AddonRecord {
  const addonDir = join(repo, "@maker-tool");
  mkdirSync(addonDir, { recursive: true });
  writeFileSync(join(addonDir, "package.json"), JSON.stringify({ ...tool, version: "1.0.0" }));
  const addon = readAddon(addonDir);
  state.addons = [addon];
  return addon;
}

const readVersion = () =>
  (JSON.parse(readFileSync(join(addons, "@maker-tool", "package.json"), "utf8")) as AddonRecord).version;
const serve = (archive: string) => {
  answer = (_request, response) => response.end(readFileSync(archive));
  return { version: "2.0.0", downloadUrl: `${endpoints.downloads}/tool.tgz` };
};

test.each([
  ["compressed", true],
  ["uncompressed", false],
])("an add-on comes from the catalogue as a %s archive", async (_kind, gzip) => {
  const release = serve(await pack(tool, { gzip, files: { "package/a/package.json": '{"name":"dependency"}' } }));
  expect(await installer.install({ name: "Tool", npmPackageName: tool.name }, release)).toBe(true);
  expect(state.addons).toEqual([expect.objectContaining({ ...tool, main: join(addons, "@maker-tool", "main.js") })]);
  expect([readVersion(), readdirSync(addons)]).toEqual(["2.0.0", ["@maker-tool"]]);
  expect(events).toEqual([{ Tool: "installing" }, { Tool: "installed" }]);

  expect(await installer.install({ name: "Tool", npmPackageName: tool.name }, release)).toBe(false);
  expect(failures).toEqual([{ title: "Error Installing Add-on", message: "Add-on already exists." }]);
  expect(state.addonStatuses).toEqual({});
});

test.skipIf(process.platform === "win32")("no add-on takes its place before the disk has it", async () => {
  const archive = await pack(tool);
  writeFileSync(join(folder, "sync"), "#!/bin/sh\necho Input/output error >&2; exit 1", { mode: 0o700 });
  vi.stubEnv("PATH", folder);
  await installer.installFromDisk(archive);
  vi.unstubAllEnvs();
  expect([failures[0]?.message, readdirSync(addons)]).toEqual([expect.stringContaining("Input/output error"), []]);
});

test("an add-on that a power failure has emptied is installed again", async () => {
  const { addonDir } = installTool();
  writeFileSync(join(addonDir, "package.json"), "");
  state.addons = [];
  await installer.installFromDisk(await pack(tool));
  expect([failures, readVersion(), state.addons.length]).toEqual([[], "2.0.0", 1]);
  expect(events).toContain(`trash ${addonDir}`);
});

test.each([
  ["names the folder above", { ...tool, name: ".." }, '".." can\'t be the name of an add-on.'],
  ["has a path as its name", { ...tool, name: "../../sites" }, '"../../sites" can\'t be the name of an add-on.'],
  ["has no name", { ...tool, name: undefined }, "Add-on package.json is missing name."],
  ["has no entry", { ...tool, main: undefined }, "Add-on package.json is missing renderer and main declaration."],
  [
    "needs another version of Orvel",
    { ...tool, productName: undefined, engines: { "orvel-by-tarnwell": "^99.0.0" } },
    "@maker/tool requires Orvel ^99.0.0.",
  ],
])("an archive from disk that %s changes nothing", async (_what, manifest, message) => {
  await installer.installFromDisk(await pack(manifest));
  expect(failures).toEqual([{ title: "Error Installing Add-on", message: expect.stringContaining(message) as string }]);
  expect([readdirSync(userData).toSorted(), readdirSync(addons)]).toEqual([["addons", "sites.json"], []]);
  expect(state).toMatchObject({ addons: [], addonStatuses: {} });
});

test("the manifest is the add-on's own, and not that of a dependency", async () => {
  const archive = join(folder, "tool.tgz");
  const files = { "tool/node_modules/a/package.json": "{}", "tool/lib/package.json": "{}" };
  const source = mkdtempSync(join(folder, "source-"));
  for (const [path, text] of Object.entries({ ...files, "tool/package.json": JSON.stringify(tool) })) {
    mkdirSync(dirname(join(source, path)), { recursive: true });
    writeFileSync(join(source, path), text);
  }
  await create({ cwd: source, gzip: true, file: archive }, ["tool"]);
  await installer.installFromDisk(archive);
  expect([failures, state.addons.map(({ name }) => name)]).toEqual([[], ["@maker/tool"]]);
});

test.each<[string, () => Promise<{ version: string; downloadUrl: string; sha256?: string }>]>([
  [
    "is missing on the server",
    async () => {
      const release = serve(await pack(tool));
      answer = (_request, response) => response.writeHead(404).end("Not found");
      return release;
    },
  ],
  [
    "breaks off",
    async () => {
      const archive = await pack(tool);
      const release = serve(archive);
      answer = (_request, response) => {
        response.writeHead(200, { "content-length": 1000 }).write(readFileSync(archive).subarray(0, 100));
        setTimeout(() => response.destroy(), 20);
      };
      return release;
    },
  ],
  ["is no archive", async () => serve(join(userData, "sites.json"))],
  ["contains another add-on", async () => serve(await pack({ ...tool, name: "other" }))],
  ["contains another version", async () => serve(await pack({ ...tool, version: "1.5.0" }))],
  ["isn't the released file", async () => ({ ...serve(await pack(tool)), sha256: "0".repeat(64) })],
  [
    "comes from a server that nobody trusts",
    async () => ({ ...serve(await pack(tool)), downloadUrl: "http://127.0.0.1:9/tool.tgz" }),
  ],
])("the old version stays if the update %s", async (_what, prepare) => {
  const addon = installTool();
  const other = join(addons, "other");
  cpSync(addon.addonDir, other, { recursive: true });
  await installer.update(tool.name, await prepare());
  expect(failures).toEqual([{ title: "Error Updating Add-on", message: expect.any(String) as string }]);
  expect([readVersion(), readdirSync(addons).toSorted()]).toEqual(["1.0.0", ["@maker-tool", "other"]]);
  expect(state).toMatchObject({ addons: [addon], addonStatuses: {}, updatedAddons: [] });
});

test("two clicks on Update replace the add-on once", async () => {
  installTool();
  const release = serve(await pack(tool));
  await Promise.all([installer.update(tool.name, release), installer.update(tool.name, release)]);
  expect([failures, readVersion(), requestCount, state.updatedAddons]).toEqual([[], "2.0.0", 1, [tool.name]]);
  await installer.update("unknown", release);
  expect(events.filter((event) => typeof event === "string")).toEqual(["v2_addon_update"]);
});

test("the old version comes back if the new one can't be moved, or if Orvel was killed in between", async () => {
  const { addonDir } = installTool();
  const addonFolder = new AddonFolder();
  const failed = addonFolder.withWorkplace((workplace) => addonFolder.put(workplace, join(folder, "gone"), addonDir));
  await expect(failed).rejects.toThrow("ENOENT");
  expect([readVersion(), readdirSync(addons)]).toEqual(["1.0.0", ["@maker-tool"]]);

  const previous = join(addons, ".installing-x", "previous");
  mkdirSync(previous, { recursive: true });
  cpSync(addonDir, join(previous, "@maker-tool"), { recursive: true });
  rmSync(addonDir, { recursive: true });
  await installer.recover();
  expect([readVersion(), readdirSync(addons)]).toEqual(["1.0.0", ["@maker-tool"]]);
});

test("only what the user has installed goes to the trash", async () => {
  const shipped = installTool(join(userData, "vuzereror-services"));
  await installer.uninstall({ ...shipped, addonDir: userData } as AddonRecord);
  expect(failures).toMatchObject([{ title: "The Tool add-on was not uninstalled properly" }]);
  expect([events.includes("relaunch"), existsSync(shipped.addonDir)]).toEqual([false, true]);

  events = [];
  const { addonDir } = installTool();
  await installer.uninstall({ name: tool.name, addonDir: userData } as AddonRecord);
  expect(events).toEqual([
    { [tool.name]: "uninstalling" },
    `trash ${addonDir}`,
    { [tool.name]: "uninstalling" },
    "relaunch",
  ]);
});

test("add-ons are switched on and off by the name of their package", () => {
  installer.enable({ name: "Tool", npmPackageName: tool.name });
  installer.enable({ name: "other" });
  installer.toggle({ name: "other" });
  installer.toggle({ name: "third" });
  expect(state.enabledAddons).toEqual({ [tool.name]: true, third: true });
  expect(() => installer.enable({})).toThrow("Invalid Add-on provided.");
});
