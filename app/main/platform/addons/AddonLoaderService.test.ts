import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { processContext } from "../../../shared/processContext.ts";
import type { AppState } from "../../../shared/types/AppState.ts";
import type { ServiceContainer } from "../serviceContainer/ServiceContainer.ts";
import { setServiceContainer } from "../serviceContainer/getServiceContainer.ts";
import type { Services } from "../../start/Services.ts";
import type { AddonContext } from "./AddonContext.ts";
import { AddonLoaderService } from "./AddonLoaderService.ts";

/** Shared by all tests, because the log file stays in the folder where the first test has opened it. */
let parentFolder: string;
let folder: string;
let addons: string;
let services: string;
/** The add-ons of these tests add a text here when they start. */
let started: string[];
let contexts: Record<string, AddonContext>;
let state: Pick<AppState, "addons" | "loadedAddons" | "enabledAddons">;
let loader: AddonLoaderService;
const handleFailure = vi.fn<Services["addonWatch"]["handleFailure"]>();

beforeAll(() => {
  parentFolder = mkdtempSync(join(tmpdir(), "orvel-addons-"));
});
afterAll(() => rmSync(parentFolder, { recursive: true }));

beforeEach(() => {
  folder = mkdtempSync(join(parentFolder, "test-"));
  addons = join(folder, "user", "addons");
  services = join(folder, "user", "vuzereror-services");
  processContext.shellPaths = {
    appPath: join(folder, "app"),
    resourcesPath: join(folder, "extraResources"),
    userDataPath: join(folder, "user"),
  };
  processContext.orvelVersion = "10.2.0";
  processContext.homePath = folder;
  setServiceContainer({ services: {} } as unknown as ServiceContainer);

  started = [];
  contexts = {};
  vi.stubGlobal("addonStarted", (version: string, context: AddonContext) => {
    started.push(version);
    contexts[version] = context;
  });
  state = { addons: [], loadedAddons: [], enabledAddons: {} };
  const appState = { getState: () => state, setState: (changes: object) => Object.assign(state, changes) };
  const addonInstaller = {
    setEnabledAddons: (enabledAddons: AppState["enabledAddons"]) => Object.assign(state, { enabledAddons }),
  };
  handleFailure.mockReset();
  loader = new AddonLoaderService({ appState, addonInstaller, addonWatch: { handleFailure } } as unknown as Services);
});
afterEach(() => vi.unstubAllGlobals());

const commonJs = (version: string) => `module.exports = class { constructor(c) { addonStarted("${version}", c); } };`;

function write(repo: string, folderName: string, manifest: string | object, code = ""): void {
  const addonDir = join(repo, folderName);
  mkdirSync(addonDir, { recursive: true });
  const text =
    typeof manifest === "string" ? manifest : JSON.stringify({ productName: "X", main: "main.js", ...manifest });
  writeFileSync(join(addonDir, "package.json"), text);
  writeFileSync(join(addonDir, "main.js"), code);
}

/** An add-on that reports its name and version. */
function writeAddon(repo: string, name: string, version = "1.0.0", more = {}): void {
  write(repo, name, { name, version, ...more }, commonJs(`${name} ${version}`));
}

const names = (records: { name: string; version: string }[]) =>
  records.map(({ name, version }) => `${name} ${version}`);

test("enabled add-ons run, service packages always do, and the windows learn of all", () => {
  state.enabledAddons = { on: true, window: true, gone: true };
  writeAddon(addons, "off");
  writeAddon(addons, "on");
  writeAddon(addons, "window", "1.0.0", { main: undefined, renderer: "window.js" });
  writeAddon(services, "php", "8.2.29+0");

  expect(names(loader.loadAddonsInRepos()).toSorted()).toEqual(names(state.addons).toSorted());
  expect(started).toEqual(["on 1.0.0", "php 8.2.29+0"]);
  expect(names(state.addons).toSorted()).toEqual(["off 1.0.0", "on 1.0.0", "php 8.2.29+0", "window 1.0.0"]);
  expect(names(state.loadedAddons)).toEqual(["on 1.0.0", "window 1.0.0"]);
  expect(state.enabledAddons).toEqual({ on: true, window: true });
  expect(state.addons.find(({ name }) => name === "window")).toMatchObject({
    addonDir: join(addons, "window"),
    renderer: join(addons, "window", "window.js"),
  });
});

test.each([
  ["1.1.2+5", "1.1.2+8", ["1.1.2+5", "1.1.2+8"], ["1.1.2+8"]],
  ["1.1.2+8", "1.1.2+5", ["1.1.2+8"], ["1.1.2+8"]],
  ["10.6.23", "10.11.18", ["10.6.23", "10.11.18"], ["10.6.23", "10.11.18"]],
])("of the copies %s and %s these run: %j", (first, second, running, listed) => {
  state.enabledAddons = { copied: true };
  writeAddon(addons, "copied", first);
  writeAddon(join(folder, "node_modules", "@gettarnwell"), "copied", second);
  expect(names(loader.loadAddonsInRepos())).toEqual(listed.map((version) => `copied ${version}`));
  expect(started).toEqual(running.map((version) => `copied ${version}`));
});

test("folders that hold no usable add-on stop nothing", () => {
  const complete = { name: "a", version: "1.0.0" };
  write(addons, "1", "{ no JSON");
  write(addons, "2", "null");
  write(addons, "3", { version: "1.0.0" });
  write(addons, "4", { ...complete, productName: "" });
  write(addons, "5", { ...complete, version: "newest" });
  write(addons, "6", { ...complete, main: undefined });
  write(addons, "7", { ...complete, main: 7 });
  write(addons, "8", { ...complete, engines: "node" });
  write(addons, "9", { ...complete, engines: { "orvel-by-tarnwell": "^11.0.0" } });
  mkdirSync(join(addons, "empty"));
  writeFileSync(join(addons, "file"), "");
  writeAddon(addons, ".half-unpacked");
  writeAddon(addons, "whole", "1.0.0", { engines: { "orvel-by-tarnwell": "^10.0.0" } });
  expect(names(loader.loadAddonsInRepos())).toEqual(["whole 1.0.0"]);
});

test.each([
  ["a missing file", "", "main file does not exist"],
  ["a failure of its module", "throw new Error('No ink.');", "No ink."],
  ["a failure of its class", "module.exports = class { constructor() { throw new Error('No ink.'); } };", "No ink."],
  ["no function", "module.exports = {};", "does not export a function"],
])("an add-on with %s is switched off, and stays in the list, where it can be removed", (_what, code, reason) => {
  state.enabledAddons = { broken: true, whole: true };
  write(addons, "broken", { name: "broken", version: "1.0.0", main: code ? "main.js" : "gone.js" }, code);
  writeAddon(addons, "whole");
  loader.loadAddonsInRepos();
  expect(names(state.addons).toSorted()).toEqual(["broken 1.0.0", "whole 1.0.0"]);
  expect(names(state.loadedAddons)).toEqual(["whole 1.0.0"]);
  expect(state.enabledAddons).toEqual({ whole: true });
  expect(handleFailure.mock.calls).toEqual([["broken", expect.stringContaining(reason)]]);
});

test("an add-on that fails stays on while its author is at work on it", () => {
  handleFailure.mockReturnValue(true);
  state.enabledAddons = { broken: true };
  write(addons, "broken", { name: "broken", version: "1.0.0" }, "throw new Error();");
  loader.loadAddonsInRepos();
  expect(state.enabledAddons).toEqual({ broken: true });
});

test.each([
  ["a function", "module.exports = function (context) { addonStarted('x', context); };"],
  ["an arrow function", "exports.default = (context) => addonStarted('x', context);"],
  ["the class of an ES module", "export default class { constructor(context) { addonStarted('x', context); } }"],
])("an add-on can be %s", (_what, code) => {
  state.enabledAddons = { x: true };
  write(
    addons,
    "x",
    { name: "x", version: "1.0.0", type: code.startsWith("export default") ? "module" : undefined },
    code,
  );
  loader.loadAddonsInRepos();
  expect(started).toEqual(["x"]);
});

test.each(["lib", "./lib/", "lib/index"])("the main entry of an add-on can be %j", (main) => {
  state.enabledAddons = { x: true };
  write(addons, "x", { name: "x", version: "1.0.0", main });
  mkdirSync(join(addons, "x", "lib"));
  writeFileSync(join(addons, "x", "lib", "index.js"), commonJs("x"));
  loader.loadAddonsInRepos();
  expect(started).toEqual(["x"]);
});

test.each(["commonjs", "module"])("later loads run only new service packages, here as %s", (type) => {
  const writeVersion = (repo: string, name: string, version: string) => {
    const value = `"${name} ${version}"`;
    const isModule = type === "module";
    const code = isModule
      ? `import { version } from "./version.js"; export default (context) => addonStarted(version, context);`
      : `const { version } = require("./version.js"); module.exports = (context) => addonStarted(version, context);`;
    write(repo, name, { name, version, type }, code);
    writeFileSync(
      join(repo, name, "version.js"),
      isModule ? `export const version = ${value};` : `exports.version = ${value};`,
    );
  };
  state.enabledAddons = { same: true, updated: true, disabled: true };
  for (const name of ["same", "updated", "disabled"]) writeVersion(addons, name, "1.0.0");
  writeVersion(services, "php", "8.2.29+0");
  loader.loadAddonsInRepos();

  started = [];
  const enabledNow: AppState["enabledAddons"] = { same: true, updated: true, added: true };
  state.enabledAddons = enabledNow;
  writeVersion(addons, "updated", "1.0.1");
  writeVersion(addons, "added", "1.0.0");
  writeVersion(services, "php", "8.2.29+1");
  loader.loadAddonsInRepos();
  expect(started).toEqual(["php 8.2.29+1"]);
  expect(names(state.addons)).toEqual(expect.arrayContaining(["added 1.0.0", "updated 1.0.1"]));
  expect(names(state.loadedAddons).toSorted()).toEqual(["disabled 1.0.0", "same 1.0.0", "updated 1.0.0"]);
  expect(state.enabledAddons).toEqual(enabledNow);
});

test("an add-on keeps its data under its own name, which is none of the application's", () => {
  const [scoped, taken, outside] = ["@maker/tool", "Sites", "../outside"];
  state.enabledAddons = { [scoped]: true, [taken]: true, [outside]: true };
  write(addons, "scoped", { name: scoped, version: "1.0.0" }, commonJs(scoped));
  write(addons, "taken", { name: taken, version: "1.0.0" }, commonJs(taken));
  write(addons, "outside", { name: outside, version: "1.0.0" }, commonJs(outside));
  loader.loadAddonsInRepos();

  const { storage } = contexts[scoped]!;
  expect(storage.get(5)).toBe(5);
  storage.set({ a: 1 });
  expect(storage.get(5)).toEqual({ a: 1 });
  expect(readFileSync(join(folder, "user", "@maker", "tool.json"), "utf8")).toBe('{"a":1}');
  expect(() => contexts[taken]!.storage.set({})).toThrow("belongs to the application");
  expect(() => contexts[outside]!.storage.set({})).toThrow("can't be the name of a record");
});

test("without the bundled add-ons, only the user's folders are searched", () => {
  mkdirSync(join(folder, "user"));
  writeFileSync(join(folder, "user", "bundled-addons-settings.json"), '{"loadBundledAddons":false}');
  expect(loader.addonRepos).toEqual([addons, services]);
});
