/*
 * Runs `createSite` with mocks in place of the services that would create sites, run WP-CLI or
 * look things up, but with real user data and a real temporary home folder. Tests steer the mocks
 * through shared variables such as `sites` and `languages`, which `beforeEach` resets. What they
 * check is mostly the request that reaches `addSite`, the record that reaches `updateSite`, and
 * that a refusal comes before either.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { Site } from "../../../shared/models/Site.ts";
import { processContext } from "../../../shared/processContext.ts";
import type { AddSiteRequest } from "../../../shared/types/AddSiteRequest.ts";
import { UserData } from "../../platform/app/UserData.ts";
import type { Services } from "../../start/Services.ts";
import { createSite, type CreateSiteCollaborators } from "./createSite.ts";

let home: string;
/**
 * Echoes the request as a site, so the results show which name, path and domain were chosen. It
 * writes nothing to disk, so a folder exists only where a test makes one.
 */
const addSite = vi.fn<Services["addSite"]["addSite"]>(({ newSiteInfo: { siteName, sitePath, siteDomain } }) =>
  Promise.resolve(new Site({ id: "a1", name: siteName, path: sitePath, domain: siteDomain, services: {} })),
);
const runWpCli = vi.fn<(site: Site, args: string[]) => Promise<string>>();
const updateSite = vi.fn<(id: string, changes: object) => void>();
const lookUp = vi.fn<(role: string) => Promise<Record<string, Record<string, object>>>>();
let languages: string[];
let sites: Record<string, { domain: string }>;
/** What an earlier run of the application has left. */
let removeLeftovers: () => void;

beforeEach(() => {
  languages = ["en_US", "de_DE"];
  sites = {};
  removeLeftovers = () => {};
  // A new home for each test, so that a folder made in one can't block a site in the next.
  home = mkdtempSync(join(tmpdir(), "orvel-new-"));
  processContext.homePath = home;
  processContext.shellPaths = { appPath: home, resourcesPath: home, userDataPath: home };
  runWpCli.mockResolvedValue('{"ID":"7","display_name":"Ann"}');
  const versions = { "8.3.1": {}, "8.2.29": {} };
  // Only PHP has two versions. The role "db" offers `mysql-1.26.1`, and any other role
  // `nginx-1.26.1`.
  lookUp.mockImplementation((role) =>
    Promise.resolve(role === "php" ? { php: versions } : { [role === "db" ? "mysql" : "nginx"]: { "1.26.1": {} } }),
  );
});
afterEach(() => {
  // This forgets the calls but keeps the implementation of `addSite`. Those that tests replace are
  // set again in `beforeEach`.
  vi.clearAllMocks();
  // Left on, this would make later tests with subdomains fail.
  globalThis.localhostRouting = undefined;
  rmSync(home, { recursive: true });
});

/**
 * The services read `sites`, `languages` and `removeLeftovers` only when called, so a test can
 * assign new values before it calls this.
 */
const create = (name: string | undefined, flags: object = {}) =>
  createSite(
    name,
    flags as Record<string, unknown>,
    {
      addSite: { addSite },
      unfinishedSites: { recover: async () => removeLeftovers() },
      router: { getDetour: () => undefined },
      siteData: { getSites: () => sites, updateSite },
      userData: UserData,
      vuzererorServices: { getServices: lookUp },
      wordpressAPIService: { getWordpressTranslations: () => Promise.resolve(languages.map((value) => ({ value }))) },
      wpCli: { run: runWpCli },
    } as unknown as CreateSiteCollaborators,
  );

test("a name is enough: all the rest comes from the user's defaults, and nothing is looked up", async () => {
  UserData.set("settings-new-site-defaults", { tld: ".test", adminEmail: "ann@example.com" });
  // The spaces around the name are trimmed. A blank password and an empty PHP version count as not
  // given, so the password is generated and the environment stays "tarnwell".
  expect(await create(" My Site! ", { wpPassword: "  ", php: "" })).toEqual({
    id: "a1",
    name: "My Site!",
    domain: "my-site.test",
    url: "http://my-site.test",
    status: "running",
  });
  expect(addSite).toHaveBeenCalledWith({
    newSiteInfo: {
      siteName: "My Site!",
      sitePath: "~/Orvel Sites/my-site",
      siteDomain: "my-site.test",
      environment: "tarnwell",
      multiSite: "",
    },
    wpCredentials: {
      adminUsername: expect.stringMatching(/^orvel-[a-z]-\d\d$/) as string,
      adminPassword: expect.stringMatching(/^[A-Za-z0-9]{32}$/) as string,
      adminEmail: "ann@example.com",
    },
    goToSite: false,
    siteLanguage: "en_US",
  } satisfies AddSiteRequest);
  // WP-CLI gave the ID as the text "7", but the record needs a number.
  expect(updateSite).toHaveBeenCalledWith("a1", { oneClickAdminID: 7, oneClickAdminDisplayName: "Ann" });
  expect(lookUp).not.toHaveBeenCalled();
});

test("of two long names that begin alike, the later one gets a number", async () => {
  const name = "A bakery with a name that is much too long for the domain of any site";
  // These are 60 characters. With "-any" there would be 64, and a label in a domain may have 63 at
  // most. With "-1" it still fits.
  const cutName = "a-bakery-with-a-name-that-is-much-too-long-for-the-domain-of";
  sites = { first: { domain: `${cutName}.local` }, second: { domain: "blog.local" } };
  expect(await create(name)).toMatchObject({ domain: `${cutName}-1.local` });
  // Whoever gives a short name twice means the same site.
  expect(await create("Blog")).toMatchObject({ domain: "blog.local" });
});

// One chosen version is enough to make the environment "custom". The password keeps its outer
// spaces, since trimming only serves to find out whether it is blank.
test("what the user chooses is taken as it stands", async () => {
  const flags = { php: "8.2.29", webServer: "nginx-1.26.1", wpUsername: "ann", wpPassword: " p$ ", language: "de_DE" };
  await create("Blog", { ...flags, multisite: "subdomain" });
  expect(addSite).toHaveBeenCalledWith(
    expect.objectContaining({
      newSiteInfo: expect.objectContaining({
        environment: "custom",
        phpVersion: "8.2.29",
        webServer: "nginx-1.26.1",
        multiSite: "ms-subdomain",
      }) as object,
      wpCredentials: { adminUsername: "ann", adminPassword: " p$ ", adminEmail: "admin@orvel.local" },
      siteLanguage: "de_DE",
    }),
  );
});

// Each row has a flag, the expected message and the choices offered instead. Modes are
// case-sensitive, servers need a name and a version, and the number 8.2 is refused as the text
// "8.2". For an email there is nothing to list.
test.each([
  [{ multisite: "Subdomain" }, /not a valid multisite mode/, ["no", "subdirectory", "subdomain"]],
  [{ wpEmail: "ann" }, /not a valid email/, []],
  [{ php: "php-8.2.29" }, /PHP version "php-8.2.29" is not available/, ["8.3.1", "8.2.29"]],
  [{ php: 8.2 }, /PHP version "8.2" is not available/, ["8.3.1", "8.2.29"]],
  [{ webServer: "nginx" }, /Web server "nginx" must be in the form <name>-<version>/, ["nginx-1.26.1"]],
  [{ database: "mysql-8.0.0" }, /Database "mysql-8.0.0" is not available/, ["mysql-1.26.1"]],
  [{ language: "tlh" }, /Language "tlh" is not available/, ["en_US", "de_DE"]],
])("%j is refused before anything is created, with what there is instead", async (flags, message, available) => {
  // Each row has exactly one flag, whose name and value must come back in the details.
  const [[field, provided] = []] = Object.entries(flags);
  await expect(create("Blog", flags)).rejects.toMatchObject({
    message: expect.stringMatching(message) as string,
    details: { field, provided: String(provided), available },
  });
  expect(addSite).not.toHaveBeenCalled();
});

test("the administrator is found by a name that WordPress has written in another way", async () => {
  // Fails if the user is asked for by name, so the test passes only while the lookup goes by ID.
  // The answer has no display name, which is why the record falls back to "Jörg".
  runWpCli.mockImplementation((_site, args) =>
    args.includes("Jörg") ? Promise.reject(new Error("Invalid user")) : Promise.resolve('{"ID":"1"}'),
  );
  await create("Blog", { wpUsername: "Jörg", multisite: "subdirectory", language: "de_DE" });
  expect(updateSite).toHaveBeenCalledWith("a1", { oneClickAdminID: 1, oneClickAdminDisplayName: "Jörg" });
});

test("what can't be checked or can't work right now is told apart", async () => {
  // With nothing but "en_US" in the list, German is let through. In the table above, where the
  // list has more, an unknown language is refused.
  languages = ["en_US"];
  await create("Offline", { language: "de_DE" });
  globalThis.localhostRouting = true;
  // The same mode is accepted in an earlier test, where localhost routing is off.
  await expect(create("Blog", { multisite: "subdomain" })).rejects.toThrow("localhost routing");
});

test("a folder with files, and a name without letters, stop it before anything is created", async () => {
  // An empty folder is no obstacle. Only the file written after the first run makes the second one
  // fail.
  mkdirSync(join(home, "Orvel Sites", "blog"), { recursive: true });
  await create("Blog");
  writeFileSync(join(home, "Orvel Sites", "blog", "notes.txt"), "");
  // The first run did call `addSite`, so its call must be forgotten before the check that the
  // refused ones didn't.
  addSite.mockClear();
  await expect(create("Blog")).rejects.toThrow('The path "~/Orvel Sites/blog" already exists and is not empty.');
  await expect(create("?!")).rejects.toThrow("must contain at least one letter or number");
  await expect(create(" ")).rejects.toThrow("A site name is required.");
  expect(addSite).not.toHaveBeenCalled();
  // The folder is deleted only during recovery, so this succeeds only if recovery runs before the
  // folder is checked.
  removeLeftovers = () => rmSync(join(home, "Orvel Sites", "blog"), { recursive: true });
  expect(await create("Blog")).toMatchObject({ name: "Blog" });
});

// Three stages of reading the answer: it is empty, it isn't JSON, or it is JSON with an ID below
// 1.
test.each([
  ["", "one-click admin could not be enabled"],
  ["Warning: no", "its WordPress admin user could not be read"],
  ['{"ID":0}', "its WordPress admin user ID was invalid"],
])("an administrator that reads as %j is reported, and the site stays as it is", async (answer, message) => {
  runWpCli.mockResolvedValue(answer);
  await expect(create("Blog")).rejects.toThrow(`Site "Blog" was created, but ${message}.`);
  // The site exists by now, but no half-read administrator may get into its record.
  expect(updateSite).not.toHaveBeenCalled();
});
