import { chmodSync, existsSync, mkdirSync, readFileSync, readlinkSync, symlinkSync } from "node:fs";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import type { Site } from "../../../shared/models/Site.ts";
import { SiteFixture } from "../../sites/siteProvisioner/testing/SiteFixture.ts";
import { copySiteFolder, copyUploads } from "./copySiteFolder.ts";

let fixture: SiteFixture;
let source: Site;
let copy: Site;
beforeEach(() => {
  fixture = new SiteFixture();
  source = fixture.addSite("bakery");
  copy = fixture.addSite("copy", { path: join(fixture.folder, "more", "shops", "bäckerei") });
});
afterEach(() => fixture.close());

const read = (name: string, encoding: BufferEncoding = "utf8") => readFileSync(join(copy.longPath, name), encoding);

test("settings that name the old places name the new ones, and nothing else changes", async () => {
  const { folder } = fixture;
  const old = source.longPath;
  fixture.write({
    [join(old, "conf/nginx/nginx.conf.hbs")]: `root "${old}/app/public"; include "${old}-2/x"; alias ${folder}${old};`,
    [join(old, "app/.envrc")]: `export MYSQL_HOME="${source.paths.conf}/mariadb"`,
    [join(old, "app/public/wp-content/notes.txt")]: old,
    [join(folder, "shared.php")]: `<?php // ${old}`,
  });
  mkdirSync(join(old, "app/public"), { recursive: true });
  symlinkSync(join(folder, "shared.php"), join(old, "app/public/wp-config.php"));
  fixture.write({ [join(old, "app/public/.htaccess")]: "" });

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
  fixture.write({ [join(old, "app/public/index.php")]: "", [join(fixture.folder, "theme/style.css")]: "" });
  const links = {
    inside: [join(old, "app/public/index.php"), join(copy.longPath, "app/public/index.php")],
    near: ["public/index.php", "public/index.php"],
    outside: [join(fixture.folder, "theme"), join(fixture.folder, "theme")],
    up: ["../../../theme", join(fixture.folder, "theme")],
    missing: ["nowhere", "nowhere"],
  };
  for (const [name, [target]] of Object.entries(links)) symlinkSync(target!, join(old, "app", name));
  await copySiteFolder(source, copy);
  const found = Object.keys(links).map((name) => readlinkSync(join(copy.longPath, "app", name)));
  expect(found).toEqual(Object.values(links).map(([, target]) => target));
});

test.skipIf(process.platform === "win32")(
  "uploads come later, or stay where they are when a link leads to them",
  async () => {
    const uploads = "app/public/wp-content/uploads";
    fixture.write({
      [join(source.longPath, uploads, "2026/bread.jpg")]: "rye",
      [join(fixture.folder, "oat.jpg")]: "oat",
    });
    // People may protect the uploads of a year.
    chmodSync(join(source.longPath, uploads, "2026"), 0o555);
    await copySiteFolder(source, copy);
    expect(existsSync(join(copy.longPath, uploads, "2026"))).toBe(false);
    await copyUploads(source, copy);
    expect(read(`${uploads}/2026/bread.jpg`)).toBe("rye");
    for (const { longPath } of [source, copy]) chmodSync(join(longPath, uploads, "2026"), 0o755);

    const failed = fixture.addSite("failed");
    await copyUploads(source, failed, AbortSignal.abort());
    expect(existsSync(join(failed.longPath, uploads, "2026"))).toBe(false);

    const linked = fixture.addSite("linked");
    mkdirSync(join(linked.longPath, "app/public/wp-content"), { recursive: true });
    symlinkSync(fixture.folder, join(linked.longPath, uploads));
    const other = fixture.addSite("other");
    await copySiteFolder(linked, other);
    await copyUploads(linked, other);
    expect(readlinkSync(join(other.longPath, uploads))).toBe(fixture.folder);
    expect(readFileSync(join(fixture.folder, "oat.jpg"), "utf8")).toBe("oat");
  },
);
