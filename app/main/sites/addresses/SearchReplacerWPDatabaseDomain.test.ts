import { expect, test } from "vitest";
import { Site } from "../../../shared/models/Site.ts";
import { SearchReplacerWPDatabaseDomain } from "./SearchReplacerWPDatabaseDomain.ts";

type Options = ConstructorParameters<typeof SearchReplacerWPDatabaseDomain>[1];

/**
 * Gives the commands that WP-CLI is asked to run, and what the database is asked. Commands with the word "bad" fail.
 * `found` tells for each form of addresses and for longer domains whether the database has any.
 */
async function run(options: Partial<Options>, rows?: string, found = "") {
  const commands: string[] = [];
  const queries: string[] = [];
  const searches: string[] = [];
  const siteDatabase = {
    waitForDB: () => Promise.resolve(true),
    getTablePrefix: () => Promise.resolve("`;x"),
    runQuery: (_site: Site, query: string) => {
      if (query.includes("EXECUTE")) {
        searches.push(query);
        return Promise.resolve(found);
      }
      queries.push(query);
      return rows === undefined ? Promise.reject(new Error("No such table.")) : Promise.resolve(rows);
    },
  };
  const wpCli = {
    isMultisite: () => Promise.resolve(rows !== undefined),
    run: (_site: Site, args: string[]) => {
      commands.push(args.join(" "));
      return args.join().includes("bad") ? Promise.reject(new Error("Bad.")) : Promise.resolve("");
    },
  };
  const site = new Site({ id: "shop", services: {} });
  const domains = { site, oldDomain: "one.test", newDomain: "two.test" };
  await new SearchReplacerWPDatabaseDomain({ siteDatabase, wpCli } as never, { ...domains, ...options }).run();
  return { commands, queries, searches };
}

test.each([
  [
    { newDomain: "two.test" },
    [
      "http://one.test http://two.test",
      "http://www.one.test http://www.two.test",
      "https://one.test https://two.test",
      "https://www.one.test https://www.two.test",
    ],
  ],
  [
    { desiredProtocol: "https" } as const,
    [
      "http://one.test https://two.test",
      "http://www.one.test https://www.two.test",
      "https://one.test https://two.test",
      "https://www.one.test https://www.two.test",
    ],
  ],
  [
    { newDomain: "one.test", desiredProtocol: "http" } as const,
    ["https://one.test http://one.test", "https://www.one.test http://www.one.test"],
  ],
  [{ newDomain: "www.one.test" }, ["http://one.test http://www.one.test", "https://one.test https://www.one.test"]],
])("a site's addresses are replaced in all their forms: %j", async (options, expected) => {
  const { commands } = await run(options);
  expect(commands).toEqual(expected.map((urls) => `--url=one.test search-replace --all-tables-with-prefix ${urls}`));
});

const onlyHttp = ["1", ...Array.from({ length: 7 }, () => "NULL")];

test("only what the database has is replaced", async () => {
  const { commands } = await run({}, undefined, `${onlyHttp.join("\t")}\t0\n0\t0\t0\t0\t1\t0\t0\t0\t0`);
  expect(commands.map((command) => command.split(" ").slice(3))).toEqual([
    ["http://one.test", "http://two.test"],
    ["http:\\/\\/one.test", "http:\\/\\/two.test"],
  ]);
});

test("where longer domains begin with the old one, they stay, and so does what has grown to the new one", async () => {
  const { commands } = await run({ newDomain: "one.test.local" }, undefined, `${onlyHttp.join("\t")}\t1`);
  const [, , , pattern, address, flag] = commands[0]!.split(" ");
  expect([commands.length, address, flag]).toEqual([1, "http://one.test.local", "--regex"]);
  const text =
    "http://one.test http://one.test.local/ http://one.test.au http://one.tests http://one.test. http://onetest";
  expect(text.replace(new RegExp(pattern!, "g"), "X")).toBe(
    "X http://one.test.local/ http://one.test.au http://one.tests X. http://onetest",
  );
});

test("a site in a folder is told from others whose folders only begin with the same letters", async () => {
  const { searches } = await run({ oldDomain: "one.test/blog" });
  const [, longer] = /`', COLUMN_NAME, '` REGEXP ''([^']*\[a-zA-Z0-9-\])''/.exec(searches[0]!)!;
  const isLonger = (address: string) => new RegExp(longer!).test(address);
  expect(["http://one.test/blogger", "http://one.test/blog/", "http://one.test/shop"].map(isLonger)).toEqual([
    true,
    false,
    false,
  ]);
});

test("of a network all names below the domain move, each once, and no others", async () => {
  const rows = "one.test\t/\none.test\t/blog/\nmy.one.test\t/\nphone.test\t/";
  const { commands, queries } = await run({ oldDomain: "one.test/blog", newDomain: "my.one.test" }, rows);
  // What gets the name of another sub-site moves after it.
  expect(commands.filter((_, index) => index % 4 === 0)).toEqual([
    "search-replace --all-tables-with-prefix http://my.one.test http://my.my.one.test",
    "search-replace --all-tables-with-prefix http://one.test http://my.one.test",
  ]);
  expect(commands).toHaveLength(8);
  expect(queries.at(-1)).toContain("UPDATE ```;xblogs`");
});

test("a network whose sites have their new names already gets only its links moved", async () => {
  // As after a move that has failed before it came to the names, and is taken back.
  const rows = "my.one.test\t/\nblog.my.one.test\t/\nshop.my.one.test\t/\nshop.one.test\t/\nphone.test\t/";
  const { commands, queries } = await run({ newDomain: "my.one.test" }, rows);
  expect(commands.filter((_, index) => index % 4 === 0)).toEqual([
    "search-replace --all-tables-with-prefix http://blog.one.test http://blog.my.one.test",
    "search-replace --all-tables-with-prefix http://one.test http://my.one.test",
  ]);
  expect([commands.length, queries.length]).toEqual([8, 1]);
});

test("nothing is reported as moved that was not", async () => {
  await expect(run({ site: null })).rejects.toThrow("Site not provided.");
  await expect(run({ newDomain: "bad.test" })).rejects.toThrow("Bad.");
  await expect(run({ newDomain: "bad.test" }, "one.test\t/")).rejects.toThrow("Bad.");
  await expect(run({}, "")).rejects.toThrow("could not be read");
  await expect(run({}, "one.test\t/\ntwo.test\t/")).rejects.toThrow(
    "Another site of this network has the domain two.test",
  );
});
