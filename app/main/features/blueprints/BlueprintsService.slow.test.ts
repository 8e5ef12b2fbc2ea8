import { existsSync, readdirSync, utimesSync } from "node:fs";
import { join } from "node:path";
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { SiteFixture } from "../../sites/siteProvisioner/testing/SiteFixture.ts";
import type { Services } from "../../start/Services.ts";
import { BlueprintsService } from "./BlueprintsService.ts";

let fixture: SiteFixture;
let service: BlueprintsService;
let folder: string;
let programs: Record<string, string>;
const dump = vi.fn<() => Promise<void>>();
const news: unknown[][] = [];

const plugins = [{ name: "akismet", title: "Akismet", version: "5.3", status: "active", file: "akismet/akismet.php" }];

beforeEach(() => {
  fixture = new SiteFixture();
  news.length = 0;
  programs = { mysqldump: "/mysqldump" };
  dump.mockReset();
  folder = join(fixture.folder, "data", "blueprints");
  const services = { php: { version: "8.2.29", role: "php" }, nginx: { version: "1.26.1", role: "http" } } as const;
  fixture.addSite("shop", { services });
  fixture.running.add("shop");
  for (const channel of ["showSiteBanner", "blueprints:refreshUIState", "updateSiteMessage"]) {
    fixture.messages.on(channel, (_event, ...args) => news.push([channel, ...args]));
  }
  service = new BlueprintsService(
    Object.create(fixture.services, {
      analyticsV2: { value: { trackEventWithStatus: () => () => {} } },
      siteDatabase: { value: { dump } },
      vuzererorServices: { value: { getSiteServiceByRole: () => ({ bin: programs }) } },
      wpCli: { value: { getPlugins: async () => plugins, getThemes: async () => null } },
    }) as Services,
  );
});
afterEach(() => fixture.close());

const addArchives = (...names: string[]) =>
  fixture.write(Object.fromEntries(names.map((name) => [join(folder, `${name}.zip`), ""])));
const save = (name: string) => service.saveBlueprint({ name, siteId: "shop", filter: "" });
const readDetails = () => fixture.services.userData.get<unknown>("blueprintDetails");

describe("saving", () => {
  test("a site becomes a Blueprint with details, under a name that files can have", async () => {
    await save("Shop: 1.zip and 2");
    const name = "Shop- 1.zip and 2";
    expect(readdirSync(folder)).toEqual([`${name}.zip`]);
    expect(service.getBlueprints()).toEqual([
      {
        name,
        created: expect.any(String),
        lastModified: expect.any(String),
        plugins,
        themes: null,
        phpVersion: "8.2.29",
        database: expect.objectContaining({ name: "mysql", role: "db" }),
        webServer: expect.objectContaining({ name: "nginx", version: "1.26.1" }),
        multisite: false,
        headless: false,
      },
    ]);
    expect(fixture.news).toEqual(["shop saving", "shop running"]);
    expect(news.slice(-2)).toEqual([
      ["blueprints:refreshUIState"],
      ["showSiteBanner", expect.objectContaining({ siteID: "shop", title: "Blueprint created!" })],
    ]);
  });

  test.each([
    ["there is no dump program", () => (programs = {}), "Could not find mysqldump executable for this site."],
    ["the dump fails", () => dump.mockRejectedValue(new Error("Out of tea")), "Out of tea"],
  ])("when %s, nothing is left of it and the site goes on", async (_case, prepare, reason) => {
    prepare();
    await save("Shop");
    expect(fixture.errors).toEqual([`Uh-oh! Unable to save Blueprint. ${reason}`]);
    expect(service.getBlueprints()).toEqual([]);
    expect(fixture.news).toEqual(["shop saving", "shop running"]);
    expect(news.at(-1)).toEqual(["updateSiteMessage", "shop", null]);
    // Its name is free again.
    expect(() => service.checkForExistingBlueprintName("Shop")).not.toThrow();
  });

  test("names that are empty or taken are refused, even while their owner is being saved", async () => {
    addArchives("Old");
    dump.mockImplementationOnce(async () => await save("New"));
    await save("New");
    for (const name of [" .. ", "Old"]) await save(name);
    const taken = (name: string) =>
      `Blueprint Name Taken ${name} already exists. Please choose a different Blueprint name.`;
    const missing = "Blueprint Name Missing Please enter a name for the Blueprint.";
    expect(fixture.errors).toEqual([taken("New"), missing, taken("Old")]);
    expect(dump).toHaveBeenCalledTimes(1);
    expect(readdirSync(folder)).toEqual(["New.zip", "Old.zip"]);
  });
});

describe("the list", () => {
  test("is empty before there is a Blueprint, and nothing is stored", () => {
    expect(service.getBlueprints()).toEqual([]);
    expect(readDetails()).toBeUndefined();
  });

  test("holds what is in the folder, with the details that are known", () => {
    addArchives("Kept", "By hand");
    fixture.write({ [join(folder, "notes.txt")]: "" });
    utimesSync(join(folder, "Kept.zip"), 0, 0);
    fixture.services.userData.set("blueprintDetails", [
      { name: "Gone", lastModified: "yesterday" },
      { name: "Kept", created: "yesterday", lastModified: "yesterday" },
    ]);
    const list = service.getBlueprints();
    expect(list).toEqual([
      { name: "By hand", lastModified: expect.any(String) },
      { name: "Kept", created: "yesterday", lastModified: expect.stringMatching(/70|69/) },
    ]);
    expect(readDetails()).toEqual(list);
  });
});

test("a renamed Blueprint keeps its details, not those of a deleted one", () => {
  addArchives("One", "Two");
  fixture.services.userData.set("blueprintDetails", [
    { name: "One", created: "then" },
    { name: "Two", created: "now" },
  ]);
  service.deleteBlueprint("One");
  service.renameBlueprint({ oldName: "Two", newName: "One" });
  expect(service.getBlueprints()).toEqual([{ name: "One", created: "now", lastModified: expect.any(String) }]);
  expect(() => service.renameBlueprint({ oldName: "One", newName: "One" })).toThrow("Could not rename blueprint.");
  expect(fixture.errors).toEqual([
    "Blueprint Name Taken One already exists. Please choose a different Blueprint name.",
  ]);
});

test("no name leads out of the folder", () => {
  addArchives("One");
  const other = join(fixture.folder, "data", "x.zip");
  fixture.write({ [other]: "" });
  expect(() => service.deleteBlueprint("../x")).toThrow('There is no Blueprint "../x".');
  expect(() => service.renameBlueprint({ oldName: "../x", newName: "Two" })).toThrow("Could not rename");
  service.renameBlueprint({ oldName: "One", newName: "../y" });
  expect(readdirSync(folder)).toEqual(["-y.zip"]);
  expect(existsSync(other)).toBe(true);
});
