import { existsSync } from "node:fs";
import { mkdir, readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { expect, test } from "vitest";
import type { DesktopShell } from "../../../shell/shell.ts";
import { env } from "../../platform/env.ts";
import { createServiceContainer } from "../../start/createServiceContainer.ts";
import { SiteDatabaseService } from "../siteDatabase/SiteDatabaseService.ts";
import { helperWpCli as wpCli } from "./helperWpCli.ts";
import { SearchReplacerWPConfigDomain } from "../addresses/SearchReplacerWPConfigDomain.ts";
import { SearchReplacerWPDatabaseDomain } from "../addresses/SearchReplacerWPDatabaseDomain.ts";
import { TestSite } from "./testing/TestSite.ts";
import { WordPressInstaller } from "./WordPressInstaller.ts";
import { WpAdminPasswordSetter } from "./WpAdminPasswordSetter.ts";

const timeout = 120_000;
const fail = () => Promise.reject(new Error("There is no network."));
const administrator = { adminUsername: "Änn O'Neil", adminPassword: "pa'ss", adminEmail: "ann@example.test" };

async function install({ site }: TestSite, language?: string): Promise<void> {
  createServiceContainer({ desktopShell: {} as DesktopShell, env });
  const installer = new WordPressInstaller(site, { jsonRequest: fail, request: fail }, administrator, language);
  await installer.addFiles({ includeDefaultContent: true });
  if (language) await addLanguage(join(site.paths.webRoot, "wp-content", "languages"), language);
  await installer.standardInstall();
}

/** Not every system's WordPress has languages, and there is no network to bring them. */
async function addLanguage(folder: string, language: string): Promise<void> {
  await mkdir(folder, { recursive: true });
  await writeFile(join(folder, `${language}.mo`), "", { flag: "a" });
}

async function signIn(shop: TestSite, log: string, pwd: string): Promise<boolean> {
  const { headers } = await shop.ask("http://shop.test/wp-login.php", { log, pwd });
  return [headers["set-cookie"]].flat().some((cookie) => cookie?.startsWith("wordpress_logged_in"));
}

test("a new site shows its theme, and its administrator signs in with any password", { timeout }, async () => {
  await using shop = await TestSite.start();
  const { webRoot } = shop.site.paths;
  await install(shop);
  const page = await (await shop.ask("http://shop.test/hello-world/")).body.text();
  expect(/<title>.*<\/title>/.exec(page)?.[0]).toContain("Ann&#039;s &quot;Shop&quot; &amp; &lt;Café&gt;");
  expect(page.includes("/themes/twentytwenty")).toBe(true);
  expect(await wpCli.run(shop.site, ["config", "get", "WP_ENVIRONMENT_TYPE"])).toBe("local");
  expect(await wpCli.getPlugins(shop.site)).toEqual([]);
  expect(await readFile(join(webRoot, ".htaccess"), "utf8")).toContain("RewriteRule . /index.php");
  expect(await readFile(join(shop.folder, "mails"), "utf8")).toContain("To: ann@example.test");
  expect(existsSync(join(webRoot, "wp-content/languages"))).toBe(false);
  const upgradeCode = await readFile(join(webRoot, "wp-admin/includes/upgrade.php"), "utf8");
  expect(upgradeCode).toContain("\t\twp_install_maybe_enable_pretty_permalinks();\n");
  expect(upgradeCode).not.toContain("THIS SECTION");

  const { adminUsername } = administrator;
  expect(await signIn(shop, adminUsername, "pa'ss")).toBe(true);
  expect(await signIn(shop, adminUsername, "pass")).toBe(false);
  const passwords = [`it's "so" \\ easy\\`, " $HOME `id` %PATH% ^& ", "Schlüssel 🗝️ <b>", "--path=/"];
  for (const password of passwords) {
    await new WpAdminPasswordSetter({ wpCli }).setPassword(shop.site, adminUsername, password);
    expect([password, await signIn(shop, adminUsername, password)]).toEqual([password, true]);
  }
});

test.each([
  { multiSite: "ms-subdir", prefix: "", path: "/menu/" },
  { multiSite: "ms-subdomain", prefix: "menu.", path: "/" },
] as const)(
  "a network of the form $multiSite has sub-sites, and moves to another domain with all of them",
  { timeout },
  async ({ multiSite, prefix, path }) => {
    await using shop = await TestSite.start({ multiSite });
    const { site } = shop;
    await install(shop, "de_DE");
    expect(await wpCli.isMultisite(site)).toBe(true);
    expect(await wpCli.getOption(site, "WPLANG")).toBe("de_DE");
    expect(existsSync(join(site.paths.webRoot, ".htaccess"))).toBe(true);
    // German has other plain letters for "Ä" than the English in which WordPress was installed.
    expect(await signIn(shop, administrator.adminUsername, "pa'ss")).toBe(true);
    expect(await wpCli.run(site, ["eval", "echo (int) is_super_admin(1);"])).toBe("1");
    await wpCli.run(site, ["eval", `wpmu_create_blog('${prefix}shop.test', '${path}', 'Menu', 1);`]);
    const listSites = () => wpCli.run(site, ["site", "list", "--field=url"]);
    expect(await listSites()).toBe(`http://shop.test/\nhttp://${prefix}shop.test${path}`);

    const domains = { site, oldDomain: "shop.test", newDomain: "bakery.example.test" };
    const siteDatabase = new SiteDatabaseService({ vuzererorServices: shop.vuzererorServices });
    await new SearchReplacerWPDatabaseDomain({ siteDatabase, wpCli }, domains).run();
    await new SearchReplacerWPConfigDomain(domains).run();
    const subSite = `http://${prefix}bakery.example.test${path}`;
    expect(await listSites()).toBe(`http://bakery.example.test/\n${subSite}`);
    const page = await (await shop.ask(subSite)).body.text();
    expect(/<title>.*<\/title>/.exec(page)?.[0]).toBe("<title>Menu</title>");
    expect(page.includes("shop.test")).toBe(false);
  },
);
