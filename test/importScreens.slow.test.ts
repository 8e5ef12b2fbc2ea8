import { execFileSync } from "node:child_process";
import { existsSync } from "node:fs";
import { mkdir, writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import type { Browser, Page } from "playwright-core";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { addSite, findSite } from "./support/addSite.ts";
import { answerConsent } from "./support/answerConsent.ts";
import { launchBrowser } from "./support/browser.ts";
import { Orvel } from "./support/startOrvel.ts";

let browser: Browser;
let orvel: Orvel;
let page: Page;

const patience = { timeout: 60_000 };
vi.setConfig({ testTimeout: 90_000 });

beforeAll(async () => {
  [browser, orvel] = await Promise.all([launchBrowser(), Orvel.start()]);
  page = await browser.newPage({ viewport: { width: 1000, height: 650 } });
  const address = await orvel.nextWindow();
  await answerConsent(orvel);
  await page.goto(address);
});
afterAll(async () => {
  await browser.close();
  await orvel[Symbol.asyncDispose]();
});

const route = () => page.evaluate(() => location.hash.slice(1));
const goTo = (path: string) => page.evaluate((hash) => (location.hash = hash), path);
const button = (name: string) => page.getByRole("button", { name, exact: true });
const siteName = () => page.getByRole("textbox", { name: "Orvel site name" });
const inHome = (name: string) => join(orvel.home, name);

/** Creates an archive with files of these names and contents, and returns its path. */
async function pack(name: string, files: Record<string, string>): Promise<string> {
  const folder = inHome(`${name} files`);
  for (const [path, content] of Object.entries(files)) {
    await mkdir(dirname(join(folder, path)), { recursive: true });
    await writeFile(join(folder, path), content);
  }
  execFileSync("zip", ["-qr", inHome(name), "."], { cwd: folder });
  return inHome(name);
}
const wordpress = { "wp-content/index.php": "", "dump.sql": "" };

/** Drops a file on the window. Its name stands in for the place that the desktop would tell. */
const drop = (path: string) =>
  page.evaluate((name) => {
    Object.assign(window.desktopShell, { getFilePath: async (file: File) => file.name });
    const dataTransfer = new DataTransfer();
    dataTransfer.items.add(new File([""], name));
    document.querySelector("nav")!.dispatchEvent(new DragEvent("drop", { bubbles: true, dataTransfer }));
  }, path);

test("the keyboard alone turns an archive into a running site, and a double click asks for it once", async () => {
  const { id } = await addSite(orvel, "shop");
  const archive = inHome("shop.zip");
  const request = { site: { id, name: "shop" }, outputPath: archive, filter: "" };
  await page.evaluate((argument) => window.desktopShell.send("exportSite", argument), request);
  await expect.poll(() => existsSync(archive), patience).toBe(true);

  await orvel.answerDialogs([{ act: "openDialog", answer: { canceled: false, filePaths: [archive] } }]);
  await page.keyboard.press("Control+I");
  await siteName().waitFor();
  await page.getByText(archive).waitFor();
  await page.getByText("The code of an archive runs with your rights").waitFor();
  expect(await siteName().inputValue()).toBe("shop");
  await page.keyboard.press("Control+A");
  await page.keyboard.type("Lantern Books");
  for (const key of ["Tab", "Tab", "Enter"]) await page.keyboard.press(key);
  await button("Import site").waitFor();
  const requests = await page.evaluate(async () => {
    let count = 0;
    window.desktopShell.on("importSite", () => count++);
    const focused = document.activeElement as HTMLElement;
    focused.click();
    focused.click();
    await new Promise((resolve) => setTimeout(resolve, 500));
    return count;
  });
  expect(requests).toBe(1);
  await page.getByRole("heading", { name: "Lantern Books" }).waitFor();
  await button("Stop site").waitFor(patience);
  await page.getByText("Site imported successfully!").waitFor();
  expect(await route()).toBe(`/main/site-info/${(await findSite(orvel, "Lantern Books")).id}`);
});

test("an archive that can't be read leads back to the sites, with the reason", async () => {
  await writeFile(inHome("notes.txt"), "");
  const damaged = await pack("damaged.zip", { ...wordpress, "orvel-site.json": "{" });
  for (const [file, reason] of [
    [inHome("notes.txt"), "Orvel can only import Zip or tar.gz archives."],
    [await pack("recipes.zip", { "rye.txt": "" }), "The archive has no wp-content folder."],
    [damaged, "There was an error analyzing the archive. Check the Orvel log for more details."],
  ] as const) {
    await goTo(`/main/import-site-analyze/?file=${encodeURIComponent(file)}`);
    await page.getByText(`${reason} See: How to Import a Site`).waitFor();
    expect(await route()).toBe("/main");
  }
  for (const path of ["/main/import-site-analyze", "/main/import-site/environment"]) {
    await goTo(path);
    await expect.poll(route, patience).toBe("/main");
  }
});

test("the archive that was dropped last counts, and going back keeps what was typed", async () => {
  await goTo("/main/blueprints");
  await Promise.all(["old.zip", "new.zip"].map((name) => pack(name, wordpress)));
  await drop(inHome("old.zip"));
  await page.getByText("Analyzing Archive").waitFor();
  await drop(inHome("new.zip"));
  await expect.poll(() => siteName().inputValue(), patience).toBe("new");
  await siteName().fill("Bread");
  // Like an add-on's.
  await button("Continue").evaluate((ours) => {
    const other = document.createElement("button");
    ours.after(other);
    other.click();
    other.remove();
  });
  await siteName().press("Enter");
  await button("Import site").waitFor();
  await button("Go back").click();
  expect(await siteName().inputValue()).toBe("Bread");
  await button("Go back").click();
  await expect.poll(route, patience).toBe("/main/blueprints");

  await drop(inHome("new.zip"));
  await siteName().fill("Cake");
  await drop(inHome("old.zip"));
  await expect.poll(() => siteName().inputValue(), patience).toBe("old");
  await drop(inHome("new.zip"));
  await page.getByText("Analyzing Archive").waitFor();
  await page.keyboard.press("Escape");
  await expect.poll(route, patience).toBe("/main");
});
