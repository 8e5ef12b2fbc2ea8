import { afterAll, beforeAll, expect, test } from "vitest";
import { serveTestPage } from "../../shell/page/drawn/testing/openTestPage.ts";

let gallery: Awaited<ReturnType<typeof serveTestPage>>;

beforeAll(async () => {
  gallery = await serveTestPage(new URL("../gallery/index.html", import.meta.url));
});
afterAll(() => gallery.close());

test("the choice of a provider follows the accounts, and what the user has chosen lasts as long as its accounts", async () => {
  const page = await gallery.browser.newPage();
  await page.goto(`${gallery.address}?theme=light&group=accounts`);
  const example = page.locator("#storageproviderdropdown");
  const picker = example.getByRole("button");
  const toggle = (provider: string) => example.getByRole("checkbox", { name: provider }).click();
  const shows = (text: string) => expect.poll(() => picker.textContent()).toContain(text);
  const options = page.getByRole("menuitem");

  await shows("All storage providers");
  await toggle("Google Drive");
  await shows("Dropbox");
  await toggle("Google Drive");
  await shows("All storage providers");

  await picker.click();
  await options.filter({ hasText: "Dropbox" }).click();
  await toggle("Google Drive");
  await toggle("Google Drive");
  await shows("Dropbox");

  await toggle("Dropbox");
  await shows("Google Drive");
  await toggle("Google Drive");
  await shows("Select storage provider");
  await picker.click();
  expect(await options.allTextContents()).toEqual(["Manage storage providers "]);
  await options.click();
  expect(await page.evaluate(() => location.hash)).toBe("#/settings/connect?returnPath=%2Fmain");
});
