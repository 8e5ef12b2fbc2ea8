import { mkdirSync, readFileSync, readlinkSync, symlinkSync } from "node:fs";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import type { Site } from "../../../shared/models/Site.ts";
import { SiteWorkshop } from "../../sites/siteProvisioner/testing/SiteWorkshop.ts";
import { copySiteFolder } from "./copySiteFolder.ts";

let workshop: SiteWorkshop;
let source: Site;
let copy: Site;
beforeEach(() => {
  workshop = new SiteWorkshop();
  source = workshop.addSite("bakery");
  copy = workshop.addSite("copy", { path: join(workshop.folder, "more", "shops", "bäckerei") });
});
afterEach(() => workshop.close());

const read = (name: string, encoding: BufferEncoding = "utf8") => readFileSync(join(copy.longPath, name), encoding);

test("settings that name the old places name the new ones, and nothing else changes", async () => {
  const { folder } = workshop;
  const old = source.longPath;
  workshop.write({
    [join(old, "conf/nginx/nginx.conf.hbs")]: `root "${old}/app/public"; include "${old}-2/x"; alias ${folder}${old};`,
    [join(old, "app/.envrc")]: `export MYSQL_HOME="${source.paths.conf}/mariadb"`,
    [join(old, "app/public/wp-content/notes.txt")]: old,
    [join(folder, "shared.php")]: `<?php // ${old}`,
  });
  mkdirSync(join(old, "app/public"), { recursive: true });
  symlinkSync(join(folder, "shared.php"), join(old, "app/public/wp-config.php"));
  workshop.write({ [join(old, "app/public/.htaccess")]: "" });

  await copySiteFolder(source, copy);
  expect(read("conf/nginx/nginx.conf.hbs")).toBe(
    `root "${copy.longPath}/app/public"; include "${old}-2/x"; alias ${folder}${old};`,
  );
  expect(read("app/.envrc")).toBe(`export MYSQL_HOME="${copy.paths.conf}/mariadb"`);
  expect(read("app/public/wp-content/notes.txt")).toBe(old);
  // It belongs to others too.
  expect(read("app/public/wp-config.php")).toBe(`<?php // ${old}`);
});

test.skipIf(process.platform === "win32")("links lead into the copy or, from anywhere, to where they led", async () => {
  const old = source.longPath;
  workshop.write({ [join(old, "app/public/index.php")]: "", [join(workshop.folder, "theme/style.css")]: "" });
  const links = {
    inside: [join(old, "app/public/index.php"), join(copy.longPath, "app/public/index.php")],
    near: ["public/index.php", "public/index.php"],
    outside: [join(workshop.folder, "theme"), join(workshop.folder, "theme")],
    up: ["../../../theme", join(workshop.folder, "theme")],
    missing: ["nowhere", "nowhere"],
  };
  for (const [name, [target]] of Object.entries(links)) symlinkSync(target!, join(old, "app", name));
  await copySiteFolder(source, copy);
  const found = Object.keys(links).map((name) => readlinkSync(join(copy.longPath, "app", name)));
  expect(found).toEqual(Object.values(links).map(([, target]) => target));
});
