/*
 * Checks what is written into a site's folder for others to read: the .envrc for shells and the
 * environment type for WordPress. The first is judged by sourcing it in a real shell, the second
 * by the WP-CLI commands that setWpConfigEnvironmentType asks for, recorded by a spy in place of a
 * run.
 */
import { spawnSync } from "node:child_process";
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { Site } from "../../../shared/models/Site.ts";
import { processContext } from "../../../shared/processContext.ts";
import type { VuzererorService } from "../servicePackages/VuzererorService.ts";
import { addDirenv } from "./addDirenv.ts";
import { helperWpCli } from "./helperWpCli.ts";
import { setWpConfigEnvironmentType } from "./setWpConfigEnvironmentType.ts";

let folder: string;
let site: Site;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "orvel-files-"));
  // The space and the $x would be split or expanded by the shell if the paths were written without
  // quotes and escapes.
  processContext.shellPaths = { appPath: folder, resourcesPath: "/res $x", userDataPath: folder };
  processContext.homePath = folder;
  site = new Site({ id: "shop", path: folder, services: {} });
});
afterEach(() => {
  vi.restoreAllMocks();
  rmSync(folder, { recursive: true });
});

const logger = { info: vi.fn<() => void>(), warn: vi.fn<() => void>() };
const services = {
  php: { configPath: '/run/a "b" `id`', $PATH: "/php", siteShellStartupPOSIX: "export KIND=bread\n" },
  db: { configPath: "/run/db", $PATH: undefined },
};
const registryOf = (known: Partial<typeof services>) => ({
  getSiteServiceByRole: (_site: Site, role: string) =>
    (known[role as "php"] ?? null) as unknown as VuzererorService | null,
});

test("a shell that enters the site's folder finds the site's programs", async () => {
  await addDirenv(site, registryOf(services), logger);
  // The second call finds the file of the first, and the shell must still get the same result.
  await addDirenv(site, registryOf(services), logger);
  const script = `. '${folder}/app/.envrc'; printf '%s\\n' "$PHPRC" "$MYSQL_HOME" "$KIND" "$PATH"`;
  const { stdout, stderr } = spawnSync("/bin/sh", ["-c", script], { encoding: "utf8", env: { PATH: "/usr/bin" } });
  // Each export puts its folder in front, so the last one written, composer, comes first. The
  // database has no $PATH and adds no entry.
  const path = "/res $x/bin/composer/posix:/res $x/bin/wp-cli/posix:/php:/usr/bin";
  expect([stdout.trim().split("\n"), stderr]).toEqual([['/run/a "b" `id`', "/run/db", "bread", path], ""]);
});

test("an .envrc of the user's own stays, and a site without PHP gets none", async () => {
  const file = join(folder, "app/.envrc");
  await addDirenv(site, registryOf({ db: services.db }), logger);
  expect(existsSync(file)).toBe(false);
  // Fails if the folder exists, so the call without PHP must not have created it either.
  mkdirSync(join(folder, "app"));
  writeFileSync(file, "export KEY=1");
  await addDirenv(site, registryOf(services), logger);
  expect(readFileSync(file, "utf8")).toBe("export KEY=1");
  expect(logger.warn).toHaveBeenCalledOnce();
});

test.each([
  ["a site without WordPress", null, []],
  ["a type that the user has set", "define('WP_ENVIRONMENT_TYPE', 'staging');", []],
  [
    "a type in a comment",
    "$x = '/*'; // define('WP_ENVIRONMENT_TYPE', 'staging');",
    ["core is-installed", "config get WP_ENVIRONMENT_TYPE", "config set WP_ENVIRONMENT_TYPE local"],
  ],
])("WordPress is told of its surroundings unless it knows: %s", async (_, code, expected) => {
  const calls: string[] = [];
  // The method isInstalled calls run as well, so it is recorded too. An empty answer is not null
  // and counts as installed, but it is no value for "config get", so "config set" follows.
  vi.spyOn(helperWpCli, "run").mockImplementation(async (_site, args) => {
    calls.push(args.join(" "));
    return "";
  });
  mkdirSync(site.paths.webRoot, { recursive: true });
  if (code) {
    writeFileSync(join(site.paths.webRoot, "wp-load.php"), "");
    writeFileSync(join(site.paths.webRoot, "wp-config.php"), `<?php ${code}`);
  }
  await setWpConfigEnvironmentType(site);
  expect(calls).toEqual(expected);
});
