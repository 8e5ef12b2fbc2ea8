/*
 * Drives WpCliService through real child processes in a temporary site folder. A script that
 * stands where WP-CLI would be decides what is printed and how the process ends, and the tests
 * compare what the service makes of it: arguments, environment, answers, log entries and files.
 * Status changes sent over IPC go to the end of one shared list, from where the current status is
 * read. Folder and service are made anew before each test, so a test has to write its script
 * before it starts WP-CLI.
 */
import { existsSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { delimiter, join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { SiteStatus } from "../../../shared/constants/siteStatuses.ts";
import { Site } from "../../../shared/models/Site.ts";
import { processContext } from "../../../shared/processContext.ts";
import { orvelLogger } from "../../../node/orvelLogger.ts";
import type { Services } from "../../start/Services.ts";
import { SiteQueue } from "../registry/SiteQueue.ts";
import { SiteProgress } from "../siteProcesses/SiteProgress.ts";
import { WpCliService } from "./WpCliService.ts";

const logger = orvelLogger.child({ class: "WpCliService" });
let folder: string;
let site: Site;
let statuses: SiteStatus[];
let siteQueue: SiteQueue;
let wpCli: WpCliService;
/**
 * Looked up at each call rather than when the service is built, so a test can set it to null
 * afterwards and leave the site without PHP.
 */
let php: object | null;

/** Takes the place of WP-CLI, and Node that of PHP. */
const answerWith = (script: string) => writeFileSync(join(folder, "bin/wp-cli/wp-cli.phar"), script);
/**
 * The first two entries of argv are Node and the script itself, so what is left is what the
 * service passes on.
 */
const answerWithCall = () =>
  answerWith("console.log(JSON.stringify({ args: process.argv.slice(2), env: process.env }))");

beforeEach(() => {
  // The space in the name runs through the paths below, so an argument split at spaces would make
  // the tests fail.
  folder = mkdtempSync(join(tmpdir(), "orvel wp-cli "));
  processContext.shellPaths = { appPath: folder, resourcesPath: folder, userDataPath: folder };
  processContext.homePath = "/home/ann";
  mkdirSync(join(folder, "bin/wp-cli"), { recursive: true });
  site = new Site({ id: "shop", path: folder, services: {} });
  mkdirSync(site.paths.webRoot, { recursive: true });
  statuses = ["running"];
  siteQueue = new SiteQueue();
  const env = { KIND: "bread", SIZE: "small", PATH: ["/php/tools", "/usr/bin"].join(delimiter) };
  php = { bin: { php: process.execPath }, configPath: "/run/php", $PATH: "/php", env };
  const database = { configPath: "/run/db", $PATH: "/db" };
  wpCli = new WpCliService({
    orvelLogger: { ...orvelLogger, child: () => logger },
    siteProgress: new SiteProgress({
      sendIPCEvent: (channel: string, _id: string, value: SiteStatus) => {
        if (channel === "updateSiteStatus") statuses.push(value);
      },
      siteProcessManager: { getSiteStatus: () => statuses.at(-1) },
    } as unknown as Services),
    siteQueue,
    vuzererorServices: { getSiteServiceByRole: (_site: Site, role: string) => (role === "php" ? php : database) },
  } as unknown as Services);
  vi.stubEnv("PATH", ["/bin", "/usr/bin", "/bin"].join(delimiter));
});
afterEach(() => {
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true });
});

test("WP-CLI gets the site's own surroundings, which a caller can add to but not change", async () => {
  answerWithCall();
  // SIZE and NEW must get through, while HOME, PATH and MYSQL_HOME must lose, since the service
  // spreads the caller's env before it sets its own values.
  const options = { skipThemes: false, env: { SIZE: "large", HOME: "/", PATH: "/", MYSQL_HOME: "/", NEW: "1" } };
  const { args, env } = JSON.parse(await wpCli.run(site, ["post", "--url=x y"], options)) as Record<string, unknown>;
  const webRoot = join(folder, "app/public");
  const require = `--require=${join(folder, "bin/wp-cli/orvel-wpcli-error-reporting.php")}`;
  expect(args).toEqual([`--path=${webRoot}`, require, "--skip-plugins", "post", "--url=x y"]);
  // The comparison is with the whole environment, so a variable taken over from the test process
  // would fail it. In PATH the second /bin and the /usr/bin of PHP's env drop out, as a folder
  // keeps only its first place.
  expect(env).toEqual({
    KIND: "bread",
    SIZE: "large",
    NEW: "1",
    HOME: "/home/ann",
    PHPRC: "/run/php",
    PATH: ["/bin", "/usr/bin", "/db", "/php", "/php/tools"].join(delimiter),
    MYSQL_HOME: "/run/db",
    WP_CLI_CONFIG_PATH: join(folder, "bin/wp-cli/config.yaml"),
    WP_CONFIG_PATH: join(webRoot, "wp-config.php"),
  });
});

test("what WP-CLI has left undone stands in the log", async () => {
  const warn = vi.spyOn(logger, "warn");
  // Of the two lines on stderr only the one that starts with "Warning: " is logged, and the run
  // still succeeds.
  answerWith(`console.log("done"); console.error("PHP Notice: x\\nWarning: 3 values stay as they are.")`);
  expect(await wpCli.run(site, ["search-replace"])).toBe("done");
  const warnings = ["Warning: 3 values stay as they are."];
  expect(warn.mock.calls).toEqual([[expect.any(String), { siteId: "shop", warnings }]]);
});

// An empty LC_ALL wins over LANG, because only an undefined variable makes the service go on to
// the next one.
test.each([
  [{ LC_ALL: "", LANG: "C" }, ""],
  [{ LC_ALL: undefined, LC_CTYPE: undefined, LANG: "de_DE.UTF-8" }, "de_DE.UTF-8"],
  [{ LC_ALL: undefined, LC_CTYPE: undefined, LANG: undefined }, "UTF-8"],
])("a terminal of the locale %j gets the alphabet %j", (locale, expected) => {
  for (const [name, value] of Object.entries(locale)) vi.stubEnv(name, value);
  const descriptor = wpCli.buildSpawnDescriptor(site, ["plugin", "list"]);
  expect(descriptor).toMatchObject({ command: process.execPath, cwd: site.paths.webRoot, env: { LC_CTYPE: expected } });
  expect(descriptor.args.slice(3)).toEqual(["--skip-plugins", "--skip-themes", "plugin", "list"]);
});

// For isInstalled and isMultisite success of the process is enough, so even empty output gives
// true. Of 5.1.1 and 5.2.2 the last line counts; the sentence does not look like a version and
// gives null.
test.each([
  ["5.1.1\n5.2.2\n", { getWpLatestVersion: "5.2.2", getPlugins: null, isInstalled: true }],
  ["Success: WordPress is at the latest version.", { getWpLatestVersion: null }],
  [`${"\nDeprecated: old setting in Unknown on line 0\n".repeat(2)}6.1.1\n`, { getWpVersion: "6.1.1" }],
  ["", { getWpLatestVersion: null, getPlugins: null, getThemes: null, isMultisite: true }],
  ['[{"name":"a"}]', { getPlugins: [{ name: "a" }], getThemes: [{ name: "a" }] }],
])("what WP-CLI prints is understood: %j", async (output, expected) => {
  answerWith(`process.stdout.write(${JSON.stringify(output)})`);
  for (const [method, value] of Object.entries(expected)) {
    expect({ [method]: await wpCli[method as "isInstalled"](site) }).toEqual({ [method]: value });
  }
});

test.each(["WP-CLI fails", "the site has no PHP"])(
  "when %s, questions have no answer and commands fail",
  async (reason) => {
    answerWith("console.log('x'); console.error('No bread.'); process.exit(1)");
    // The lookup then gives null and the service throws before it starts a process. This happens
    // inside the try block of run, so questions still end in null.
    if (reason !== "WP-CLI fails") php = null;
    for (const method of ["getWpVersion", "getWpLatestVersion", "getPlugins", "hasXdebugInfo"] as const) {
      expect({ [method]: await wpCli[method](site) }).toEqual({ [method]: null });
    }
    expect([await wpCli.isInstalled(site), await wpCli.isMultisite(site)]).toEqual([false, false]);
    await expect(wpCli.coreUpdate(site)).rejects.toThrow(php ? "No bread." : "No PHP service");
    // The failed update has put the former status back, and the questions before it have left no
    // trace.
    expect(statuses).toEqual(["running", "updating_wp", "running"]);
  },
);

test("a site that is stopped while WordPress is updated stops after it, and stays stopped", async () => {
  const isUpdated = join(folder, "updated");
  answerWith(`setTimeout(() => require("node:fs").writeFileSync(${JSON.stringify(isUpdated)}, ""), 200)`);
  // Left unawaited, so that the job below joins the queue of the same site behind the update.
  const update = wpCli.coreUpdate(site);
  await siteQueue.run("shop", async () => {
    expect(existsSync(isUpdated)).toBe(true);
    statuses.push("halted");
  });
  await update;
  expect(statuses).toEqual(["running", "updating_wp", "running", "halted"]);
});

test("the page on Xdebug is there only when Xdebug can fill it", async () => {
  const page = join(site.paths.webRoot, "orvel-xdebuginfo.php");
  answerWith("console.log('bool(true)')");
  expect(await wpCli.hasXdebugInfo(site)).toBe(true);
  expect(existsSync(page)).toBe(true);
  // The page of the first call is still there, so its absence afterwards shows that the service
  // removes an old one.
  answerWith("console.log('bool(false)')");
  expect(await wpCli.hasXdebugInfo(site)).toBeNull();
  expect(existsSync(page)).toBe(false);
});
