import { expect, test } from "vitest";
import { introduceAddon, runAddonCode } from "../shared/hooks/addonCode.ts";
import { HooksMain } from "../shared/hooks/HooksMain.ts";
import { execFilePromise, execPromise } from "./commands/execPromise.ts";
import { describeReason } from "./describeReason.ts";

const script = (code: string) => [process.execPath, ["-e", `// a secret\n${code}`]] as const;

test.each([
  [
    "the program's own reason",
    `console.error("Warning: old\\nError: No such post.\\nTry again."); process.exit(1)`,
    "No such post.\nTry again.",
  ],
  ["its last line", `console.error("deprecated\\nout of memory"); process.exit(1)`, "out of memory"],
  ["only that it failed", `process.exit(1)`, "A program has failed without a word."],
])("of a program people read %s", async (_what, code, reason) => {
  for (const run of [execPromise, execFilePromise]) {
    const error = await run(...(script(code) as unknown as [string, string[]])).catch((thrown: unknown) => thrown);
    expect(describeReason(error)).toBe(reason);
  }
});

const noNameServer = new Error("getaddrinfo EAI_AGAIN api.bakery.example");

test.each([
  [new Error("no post", { cause: new Error("no table") }), "no post"],
  [new Error("no post", { cause: new Error("ENOSPC") }), "The disk is full.\n\nno post"],
  [new Error("The disk is full.", { cause: new Error("ENOSPC") }), "The disk is full."],
  [new TypeError("fetch failed", { cause: new AggregateError([new Error("no network")]) }), "no network"],
  [
    new TypeError("fetch failed", { cause: noNameServer }),
    `This computer seems to be offline (${noNameServer.message})`,
  ],
  [
    new TypeError("terminated", { cause: new Error("other side closed") }),
    "The connection was lost (other side closed)",
  ],
  ["no room", "no room"],
  [undefined, "Unknown error."],
  [{ reason: "no room" }, '{"reason":"no room"}'],
])("%o reads as %s", (thrown, reason) => expect(describeReason(thrown)).toBe(reason));

test("if an add-on has failed, people learn which one", async () => {
  const fail = () => {
    throw new Error("no ink");
  };
  introduceAddon({ name: "@maker/notes", productName: "Notes" });
  runAddonCode("@maker/notes", () => {
    HooksMain.addAction("siteDeleted", fail);
    HooksMain.addFilter("appMenu", fail);
  });
  const runs = [
    async () => HooksMain.applyFilters("appMenu", [], "linux"),
    () => HooksMain.doActions("siteDeleted", "a1"),
  ];
  for (const run of runs) {
    const error = await run().catch((thrown: unknown) => thrown);
    expect(describeReason(error)).toBe("The add-on Notes has failed: no ink");
  }
});

test.each([
  "InnoDB: preallocating 1048576 bytes for file ./ibtmp1 failed with error 28",
  "ERROR 1114 (HY000) at line 1: The table 'wp_posts' is full",
  "ignoring error for /app/public/menu.jpg: write menu.jpg: no space left on device",
  `ERROR 3 (HY000): Error writing file './local/b.frm' (Errcode: 28 "No space left on device")`,
])("people read in plain words that the disk is full: %s", (riddle) => {
  expect(describeReason(new Error(riddle))).toBe(`The disk is full.\n\n${riddle}`);
});
