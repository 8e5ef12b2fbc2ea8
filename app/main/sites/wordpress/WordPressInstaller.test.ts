import { spawnSync } from "node:child_process";
import { once } from "node:events";
import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { createServer, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { endpoints, moveEndpoints } from "../../../shared/constants/endpoints.ts";
import { Site } from "../../../shared/models/Site.ts";
import { processContext } from "../../../shared/processContext.ts";
import type { DesktopShell } from "../../../shell/shell.ts";
import { UserData } from "../../platform/app/UserData.ts";
import { HttpGateway } from "../../platform/http/HttpGateway.ts";
import { env } from "../../platform/env.ts";
import { createServiceContainer } from "../../start/createServiceContainer.ts";
import { WordPressInstaller } from "./WordPressInstaller.ts";

let folder: string;
let site: Site;
let server: Server;
let release: Buffer;
/** What stands at `/release.tar.gz`. */
let download: { status: number; content: string | Buffer; stalls?: boolean };
const { wordpressApi, wordpressDownloads } = endpoints;

const files = {
  "index.php": "new",
  "wp-includes/version.php": "99.1",
  "wp-content/themes/bread/style.css": "",
  "wp-content/languages/de_DE.mo": "",
  "wp-content/languages/admin-fr_FR.mo": "",
};

// The first test of all, since leftovers are removed once.
test("what is left of a download that the application's end has cut short goes", async () => {
  const cache = join(folder, "cached-wordpress");
  mkdirSync(join(cache, ".unfinished-a1"), { recursive: true });
  writeFileSync(join(cache, ".unfinished-a1", "wordpress-99.0-de_de.tar.gz"), "half");
  await createInstaller().getVersion("99.1");
  expect(readdirSync(cache)).toEqual(["wordpress-99.1-de_de.tar.gz"]);
});

beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), "orvel:install-"));
  processContext.shellPaths = { appPath: folder, resourcesPath: folder, userDataPath: folder };
  processContext.homePath = folder;
  createServiceContainer({ desktopShell: {} as DesktopShell, env });
  site = new Site({ id: "shop", path: join(folder, "shop"), services: {} });
  for (const [name, content] of Object.entries(files)) {
    mkdirSync(join(folder, "wordpress", name, ".."), { recursive: true });
    writeFileSync(join(folder, "wordpress", name), content);
  }
  spawnSync("tar", ["-czf", "wordpress.tar.gz", "wordpress"], { cwd: folder });
  release = readFileSync(join(folder, "wordpress.tar.gz"));
  download = { status: 200, content: release };

  server = createServer((request, response) => {
    if (request.url?.startsWith("/core/version-check/1.7/?locale=")) {
      response.end(
        JSON.stringify({ offers: [{ version: "99.1", download: `${endpoints.wordpressApi}/release.zip` }] }),
      );
    } else {
      response.writeHead(download.status).write(download.content);
      if (!download.stalls) response.end();
    }
  }).listen(0, "127.0.0.1");
  await once(server, "listening");
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  moveEndpoints({ wordpressApi: address, wordpressDownloads: address });
});
afterEach(() => {
  moveEndpoints({ wordpressApi, wordpressDownloads });
  server.close();
  server.closeAllConnections();
  rmSync(folder, { recursive: true });
});

function createInstaller(): WordPressInstaller {
  const installer = new WordPressInstaller(site, new HttpGateway({}), null, "de_DE");
  if (download.stalls) installer.patienceMs = 1000;
  return installer;
}

test("the newest release is downloaded once, and serves later sites without network", async () => {
  const installer = createInstaller();
  expect(await installer.maybeGetLatestVersion("de_DE")).toBe("99.1");
  expect(readdirSync(join(folder, "cached-wordpress"))).toEqual(["wordpress-99.1-de_de.tar.gz"]);
  server.close();
  server.closeAllConnections();
  const later = createInstaller();
  expect(await later.maybeGetLatestVersion("de_DE")).toBe("99.1");
  expect(later.selectedWPVersion).toBe("99.1");
  expect(new WordPressInstaller(site, new HttpGateway({})).selectedWPVersion).toBeNull();
});

test.each([
  ["an error", () => ({ status: 500, content: release })],
  ["a page", () => ({ status: 200, content: "<html>Please sign in.</html>" })],
  ["half a file", () => ({ status: 200, content: release.subarray(0, release.length / 2) })],
  ["a server that falls silent", () => ({ status: 200, content: release.subarray(0, 99), stalls: true })],
])("%s in place of a release leaves nothing behind, and the shipped one serves", async (_, answer) => {
  download = answer();
  const installer = createInstaller();
  await expect(installer.getVersion("99.1")).rejects.toThrow("cannot-download-or-unzip");
  expect(await createInstaller().maybeGetLatestVersion("de_DE")).toBe(env.includedWpVersion);
  expect(readdirSync(join(folder, "cached-wordpress"))).toEqual([]);
  expect(UserData.get("wordpress-info")).toBeUndefined();
});

test("a version or language that would lead to another file is refused", async () => {
  await expect(createInstaller().getVersion("../../x")).rejects.toThrow("There is no WordPress");
  await expect(createInstaller().copy("1.0", false, "../x")).rejects.toThrow("There is no WordPress");
});

test("the files of WordPress join those of the site, and replace none", async () => {
  const { webRoot } = site.paths;
  mkdirSync(join(webRoot, "wp-content/uploads"), { recursive: true });
  writeFileSync(join(webRoot, "index.php"), "mine");
  await createInstaller().copy(null, false, "de_DE");
  const names = readdirSync(webRoot, { recursive: true }) as string[];
  expect(names.toSorted((first, second) => first.localeCompare(second))).toEqual([
    "index.php",
    "wp-content",
    "wp-content/languages",
    "wp-content/languages/de_DE.mo",
    "wp-content/uploads",
    "wp-includes",
    "wp-includes/version.php",
  ]);
  expect(readFileSync(join(webRoot, "index.php"), "utf8")).toBe("mine");
  await createInstaller().copy(null, true);
  expect(existsSync(join(webRoot, "wp-content/themes/bread/style.css"))).toBe(true);
});

test("a damaged archive adds nothing to the site", async () => {
  writeFileSync(join(folder, "wordpress.tar.gz"), release.subarray(0, release.length - 20));
  mkdirSync(site.paths.webRoot, { recursive: true });
  await expect(createInstaller().copy()).rejects.toThrow("tar");
  expect(readdirSync(site.paths.webRoot)).toEqual([]);
});
