import { execFileSync } from "node:child_process";
import { chmod, mkdir, mkdtemp, readFile, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Browser, Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { type Outside, startStandIns } from "./standIns/startStandIns.ts";
import { launchBrowser } from "./support/browser.ts";
import { Orvel } from "./support/startOrvel.ts";

let browser: Browser;
let outside: Outside<"releases">;

beforeAll(async () => {
  [browser, outside] = await Promise.all([launchBrowser(), startStandIns("releases")]);
});
afterAll(async () => {
  await browser.close();
  await outside[Symbol.asyncDispose]();
});

async function start(records: Record<string, object>): Promise<Orvel> {
  const home = await mkdtemp(join(tmpdir(), "orvel-"));
  await mkdir(join(home, "Orvel"));
  const unasked = { "error-reporting": { enabled: false }, "data-collection": { enabled: false } };
  for (const [name, data] of Object.entries({ ...unasked, ...records })) {
    await writeFile(join(home, "Orvel", `${name}.json`), JSON.stringify(data));
  }
  return await Orvel.start({ home, environment: outside.environment });
}

async function openWindow(orvel: Orvel): Promise<Page> {
  const page = await browser.newPage();
  await page.goto(await orvel.nextWindow());
  return page;
}

async function choose(page: Page, menu: string, item: string): Promise<void> {
  await page.getByRole("menuitem", { name: menu, exact: true }).click();
  await page.getByRole("menuitem", { name: item }).click();
}

test("the first window opens once the terms are accepted, and they are asked for only once", async () => {
  await using orvel = await start({
    "user-preferences": { warnBeforeQuit: false, tosAcceptedVersionsList: ["5.2.4"] },
  });
  const terms = await openWindow(orvel);
  const agree = terms.getByRole("button", { name: "I agree" });
  await terms.getByText("Orvel’s Terms of Service", { exact: true }).click();
  await expect
    .poll(() => orvel.acts())
    .toContainEqual({ act: "openExternal", args: [expect.stringContaining("/legal")] });
  expect(await agree.isDisabled()).toBe(true);
  await terms.getByRole("checkbox").focus();
  await terms.keyboard.press("Space");
  await terms.keyboard.press("Tab");
  await terms.keyboard.press("Tab");
  await terms.keyboard.press("Enter");
  await (await openWindow(orvel)).getByRole("navigation", { name: "Orvel Task Sidebar" }).waitFor();
  expect(await orvel.readRecord("user-preferences")).toEqual({
    warnBeforeQuit: false,
    tosAcceptedVersionsList: ["5.2.4", "5.2.5"],
  });
});

test("who closes the terms without accepting them quits", async () => {
  await using orvel = await start({ "user-preferences": {} });
  const terms = await openWindow(orvel);
  await terms.getByRole("checkbox").check();
  await terms.close();
  expect(await orvel.ended()).toBe(0);
  expect(await orvel.readRecord("user-preferences")).toEqual({});
});

test("a newer release is offered with its notes, whose scripts don't run and whose links leave the application", async () => {
  const { releases } = outside;
  releases.version = "99.0.0";
  releases.notes = `<script>document.write("Scripts run")</script><h1>Faster</h1><a href="/more">Read more</a>`;
  await using orvel = await start({ "settings-theme-appearance": { themeName: "theme--dark" } });
  await openWindow(orvel);
  const offer = await openWindow(orvel);
  await offer.getByRole("heading", { name: "A new version of Orvel is available!" }).waitFor();
  const notes = offer.frameLocator("iframe[title=Releases]");
  await notes.getByRole("heading", { name: "Faster" }).waitFor();
  const [request] = releases.listRequests("GET downloads/notes");
  expect(String(request!.query)).toBe("orvel_embedded=true&orvel_theme=dark");
  expect(await notes.getByText("Scripts run", { exact: true }).count()).toBe(0);
  await notes.getByText("Read more").click({ button: "middle" });
  await offer.getByRole("button", { name: "Get the latest version" }).click();
  const opened = async () => (await orvel.acts()).map(({ args }) => args[0]);
  await expect.poll(opened).toEqual(["more", "notes"].map((page) => `${outside.endpoints.downloads}/${page}`));
  expect(offer.frames().length).toBe(2);
});

test("a check that fails doesn't say that there is nothing newer", async () => {
  const { releases } = outside;
  releases.misbehave("GET downloads/stable/updates.json", { status: 500, body: "<h1>Sorry</h1>" });
  await using orvel = await start({});
  const page = await openWindow(orvel);
  await orvel.answerDialogs([
    { act: "errorBox", answer: null },
    { act: "messageBox", answer: { response: 0 } },
  ]);
  await choose(page, "Orvel", "Check for updates");
  const answer = "The server with the releases gave an answer that Orvel can't read.";
  await expect
    .poll(() => orvel.acts())
    .toEqual([{ act: "errorBox", args: ["Orvel could not check for updates", answer] }]);

  releases.behave();
  releases.version = "1.0.0";
  await choose(page, "Orvel", "Check for updates");
  await expect
    .poll(async () => JSON.stringify(await orvel.acts()))
    .toContain("You are on the latest version of Orvel.");
});

test("pages open in the chosen browser, and the logs are packed from the menu", async () => {
  await using orvel = await start({ "settings-default-apps": { defaultBrowser: "my-browser" } });
  const page = await openWindow(orvel);
  const program = join(orvel.home, "bin", "my-browser");
  await writeFile(program, `#!/bin/sh\nprintf '%s|' "$@" >'${orvel.home}/opened'\n`);
  await chmod(program, 0o755);
  await choose(page, "Help", "Community");
  await expect
    .poll(() => readFile(join(orvel.home, "opened"), "utf8").catch(() => ""))
    .toMatch(/^https?:[^|]+\/community\|$/);

  await orvel.answerDialogs([{ act: "openPath", answer: null }]);
  await choose(page, "Help", "Download Orvel logs");
  const downloads = join(orvel.home, "Downloads");
  await expect.poll(() => orvel.acts()).toContainEqual({ act: "openPath", args: [downloads] });
  const names = execFileSync("unzip", ["-Z1", join(downloads, "orvel-logs.zip")], { encoding: "utf8" });
  expect(names).toContain("orvel-logs/orvel-vuzereror0.log");
  expect(names).toContain("orvel-logs/orvel-details.json");
});
