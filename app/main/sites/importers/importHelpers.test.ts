import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { processContext } from "../../../shared/processContext.ts";
import { UserData } from "../../platform/app/UserData.ts";
import { sanitizeDomain } from "./sanitizeDomain.ts";
import { WordPressUtils } from "./WordPressUtils.ts";

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "orvel-domains-"));
  processContext.shellPaths = { appPath: folder, resourcesPath: folder, userDataPath: folder };
});
afterEach(() => rmSync(folder, { recursive: true }));

test.each([
  ["My--Site.Web", "my-site.local"],
  ["-shop-.Old.Web", "shop.old.local"],
  ["blog.shop.co.uk", "blog.shop.co.local"],
  ["shop.web.", "shop.web.local"],
  ["shop..web", "shop..local"],
  ["localhost", "localhost"],
])("a site that was at %s is offered %s", (domain, expected) => {
  expect(sanitizeDomain(domain)).toBe(expected);
});

test("the user's own top-level domain counts", () => {
  UserData.set("settings-new-site-defaults", { tld: "..test" });
  expect(sanitizeDomain("my-site.web")).toBe("my-site.test");
});

test("WordPress's own files are known by their exact names", () => {
  const names = ["wp-admin", "xmlrpc.php", "WP-ADMIN", "wp-content/themes", ".htaccess"];
  expect(names.filter((name) => WordPressUtils.isWordPressCoreFile(name))).toEqual(["wp-admin", "xmlrpc.php"]);
});
