import { readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Browser, Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { useShell } from "../app/main/features/siteShell/testing/useShell.ts";
import { type AddedSite, addSite } from "./support/addSite.ts";
import { launchBrowser } from "./support/browser.ts";
import { Orvel } from "./support/startOrvel.ts";

let orvel: Orvel;
let browser: Browser;
let mainWindow: Page;
let shop: AddedSite;

beforeAll(async () => {
  orvel = await Orvel.start();
  browser = await launchBrowser();
  mainWindow = await browser.newPage();
  await mainWindow.goto(await orvel.nextWindow());
  const path = join(orvel.home, "Ann's $(id) & sites");
  shop = await addSite(orvel, 'Ann\'s "$(id)"', { domain: "shop.local", path });
}, 120_000);
afterAll(async () => {
  await browser.close();
  await orvel[Symbol.asyncDispose]();
});

test("the shell of a site works on it with its own programs, in its folder", async () => {
  const callPath = join(orvel.home, "call");
  await writeFile(join(orvel.home, "bin", "gnome-terminal"), `#!/bin/sh\nprintf %s "$2" >"${callPath}"`, {
    mode: 0o755,
  });
  await mainWindow.evaluate((id) => window.desktopShell.send("siteShellEntry:launch", { id }), shop.id);
  await expect.poll(() => readFile(callPath, "utf8").catch(() => "")).not.toBe("");

  const environment = { HOME: orvel.home, PATH: process.env.PATH, SHELL: "/bin/bash" };
  // Composer asks `root` whether to go on, and newer versions add advice.
  const composer = "composer --no-interaction --version 2> /dev/null | head -n 1";
  const line = `pwd; type -p php; wp option get home; ${composer}; mysql -Ne 'SELECT 6 * 7' | cat`;
  const output = await useShell(await readFile(callPath, "utf8"), environment, line);
  const answers = /\n(.*)\n(.*)\/php\nhttp:\/\/shop\.local\nComposer version .*\n42\n/.exec(output);
  expect([answers?.[1], answers?.[2]]).toEqual([
    expect.stringContaining(join(shop.path, "app", "public")),
    expect.stringContaining(join(orvel.userDataPath, "vuzereror-services", "php-")),
  ]);
});
