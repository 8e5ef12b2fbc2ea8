import { mkdtempSync, readdirSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, expect, test, vi } from "vitest";
import { Orvel } from "../../../test/support/startOrvel.ts";
import { showStartFailure } from "./showStartFailure.ts";

afterEach(() => vi.unstubAllEnvs());

test("who can't write the settings learns it, and where they lie", async () => {
  const home = mkdtempSync(join(tmpdir(), "orvel-"));
  const file = join(home, "answers.json");
  writeFileSync(file, '[{ "act": "messageBox", "answer": { "response": 0 } }]');
  await using orvel = await Orvel.start({ home, environment: { XDG_CONFIG_HOME: file } });
  expect(await orvel.ended()).toBe(1);
  const message = `The settings in ${join(file, "Orvel")} can't be written.`;
  expect(await orvel.acts()).toEqual([
    { act: "messageBox", args: [expect.objectContaining({ title: "Orvel could not start", message })] },
  ]);
  expect(orvel.output).toContain(message);
});

test("where no window can be shown, nobody waits for an answer, and nothing is left in the home of a browser", async () => {
  const home = mkdtempSync(join(tmpdir(), "orvel-"));
  vi.stubEnv("HOME", home);
  vi.stubEnv("ORVEL_BROWSER", "/gone/snap/bin/chromium");
  const error = new Error("The disk is full.");
  const options = {
    appPath: "/app",
    userDataPath: "/gone",
    productName: "Orvel",
    iconPath: "/gone",
    pagesPath: "/gone",
    production: true,
  };
  await expect(showStartFailure(error, options, 300)).resolves.toBeUndefined();
  const left = readdirSync(home, { recursive: true, encoding: "utf8" });
  expect(left.filter((path) => path.includes("orvel-failure"))).toEqual([]);
});
