import { mkdirSync, realpathSync, rmSync, symlinkSync } from "node:fs";
import { dirname, join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import type { SiteBanner } from "../../../shared/types/SiteBanner.ts";
import { SiteFixture } from "../siteProvisioner/testing/SiteFixture.ts";
import { tellLinkedContent } from "./tellLinkedContent.ts";

let fixture: SiteFixture;
beforeEach(() => (fixture = new SiteFixture()));
afterEach(() => fixture.close());

test.each([
  ["", "work", ["app leads to it"]],
  ["public", "work", ["app/public leads to it"]],
  ["public/wp-content/themes", "work", ["app/public/wp-content/themes leads to it"]],
  ["public/wp-content/plugins/menu", "work", ["app/public/wp-content/plugins/menu leads to it"]],
  ["public/wp-content/uploads", "bakery/uploads", []],
])("people hear which linked files are in no backup: app/%s in %s", (link, target, expected) => {
  const site = fixture.addSite("bakery", { path: join(fixture.folder, "bakery") });
  const place = join(fixture.folder, target);
  mkdirSync(join(place, "wp-content"), { recursive: true });
  const path = join(site.paths.app, link);
  mkdirSync(dirname(path), { recursive: true });
  rmSync(path, { recursive: true, force: true });
  symlinkSync(place, path);
  const told: (string | undefined)[] = [];
  const sendIPCEvent = (_channel: string, { message = "" }: SiteBanner) =>
    told.push(/elsewhere: (.*)\. /.exec(message)?.[1]?.replace(realpathSync(place), "it"));

  tellLinkedContent({ sendIPCEvent: sendIPCEvent as never }, site);

  expect(told).toEqual(expected);
});
