import { rmdirSync, symlinkSync } from "node:fs";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import type { Site } from "../../../shared/models/Site.ts";
import type { Services } from "../../start/Services.ts";
import { SiteFixture } from "../../sites/siteProvisioner/testing/SiteFixture.ts";
import { separateWordPress } from "./separateWordPress.ts";

let fixture: SiteFixture;
let source: Site;
let copy: Site;
beforeEach(() => {
  fixture = new SiteFixture();
  const services = (port: number) => ({
    mariadb: { version: "10.11.4", role: "db" as const, ports: { MYSQL: [port] } },
  });
  source = fixture.addSite("bakery", { services: services(10_001) });
  copy = fixture.addSite("copy", { services: services(10_002) });
});
afterEach(() => fixture.close());

/** Gives the server that the configuration names afterwards. */
async function separate(server: string, canChange = true): Promise<string> {
  const run = async (_site: Site, [, command, , value]: string[]) => {
    if (command === "set" && canChange) server = value!;
    return server;
  };
  await separateWordPress({ wpCli: { run } as Services["wpCli"] }, source, copy);
  return server;
}

test.each([
  ["localhost", "localhost"],
  ["127.0.0.1:10001", "127.0.0.1:10002"],
])("a copy whose source has its database at %s has its own at %s", async (server, ownServer) => {
  fixture.write({ [join(copy.paths.webRoot, "wp-config.php")]: "" });
  expect(await separate(server)).toBe(ownServer);
});

test("a copy that would change the content of others is refused", async () => {
  const configuration = join(copy.paths.webRoot, "wp-config.php");
  fixture.write({ [configuration]: "" });
  await expect(separate("database.example")).rejects.toThrow(`its DB_HOST is "database.example"`);
  await expect(separate("127.0.0.1:10001", false)).rejects.toThrow("DB_HOST");

  const project = join(fixture.folder, "project");
  fixture.write({ [join(project, "wp-config.php")]: "define('WP_HOME', 'http://bakery.local');" });
  const linked = fixture.addSite("linked");
  rmdirSync(linked.paths.webRoot);
  symlinkSync(project, linked.paths.webRoot);
  copy = linked;
  await expect(separate("localhost")).rejects.toThrow("names the address of the site");
});
