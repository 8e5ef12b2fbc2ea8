import { expect, test } from "vitest";
import { Site } from "../../shared/models/Site.ts";
import { SearchReplacerWPDatabaseDomain } from "./SearchReplacerWPDatabaseDomain.ts";

type Options = ConstructorParameters<typeof SearchReplacerWPDatabaseDomain>[1];

/** Gives the commands that WP-CLI is asked to run. Those with the word "bad" fail. */
async function run(options: Partial<Options>, rows?: string): Promise<string[]> {
  const commands: string[] = [];
  const siteDatabase = {
    waitForDB: () => Promise.resolve(true),
    getTablePrefix: () => Promise.resolve("wp_"),
    runQuery: () => (rows === undefined ? Promise.reject(new Error("No such table.")) : Promise.resolve(rows)),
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
  return commands;
}

test.each([
  [
    {},
    ["http://one.test http://two.test", "http://www.one.test http://www.two.test", "https://one.test https://two.test"],
  ],
  [
    { desiredProtocol: "https" } as const,
    ["http://one.test https://two.test", "http://www.one.test https://www.two.test"],
  ],
  [{ oldDomain: "www.one.test" }, ["http://www.one.test http://two.test", "http://www.one.test http://www.two.test"]],
])("a site's addresses are replaced in all their forms: %j", async (options, expected) => {
  const start = `--url=${"oldDomain" in options ? options.oldDomain : "one.test"} search-replace --all-tables-with-prefix`;
  const commands = await run(options);
  expect(commands).toHaveLength(4);
  expect(commands.slice(0, expected.length)).toEqual(expected.map((urls) => `${start} ${urls}`));
});

test("of a network each domain moves once, though another one fails", async () => {
  const commands = await run({}, "one.test\t/\none.test\t/blog/\nbad.test\t/\nshop.one.test\t/\nphone.test\t/");
  expect(commands).toHaveLength(17);
  expect(commands[8]).toBe("search-replace --all-tables-with-prefix http://shop.one.test http://shop.two.test");
  expect(commands[12]).toBe("search-replace --all-tables-with-prefix http://phone.test http://phone.test");
  expect(commands[16]).toBe("search-replace one.test two.test *site *blogs --include-columns=domain");
});

test("nothing is reported as moved that was not", async () => {
  await expect(run({ site: null })).rejects.toThrow("Site not provided.");
  await expect(run({ newDomain: "bad.test" })).rejects.toThrow("Bad.");
  await expect(run({}, "")).rejects.toThrow("could not be read");
});
