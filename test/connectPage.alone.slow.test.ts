import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import { expect, test } from "vitest";
import { startStandIns } from "./standIns/startStandIns.ts";
import { answerConsent } from "./support/answerConsent.ts";
import { launchBrowser } from "./support/browser.ts";
import { Orvel } from "./support/startOrvel.ts";
import { createSignedInHome } from "./support/transferSite.ts";

const ids = Array.from({ length: 500 }, (_, index) => `site-${index}`);

test("among 500 remote sites, typing and scrolling show within 100 ms", async () => {
  await using outside = await startStandIns("hosting", "identity");
  const account = { id: "bakery" };
  outside.hosting.content.sites.push(...ids.map((id) => ({ id, name: id, account, group_name: null })));
  const home = await createSignedInHome(outside);
  const records = ids.map((id) => {
    const hostConnections = [{ hostId: "vel", remoteSiteId: id }];
    return [id, { id, name: id, path: `~/${id}`, domain: `${id}.local`, services: {}, hostConnections }];
  });
  await writeFile(join(home, "Orvel", "sites.json"), JSON.stringify(Object.fromEntries(records)));
  await using orvel = await Orvel.start({ home, environment: outside.environment });
  await answerConsent(orvel);
  await using browser = await launchBrowser();
  const page = await browser.newPage({ viewport: { width: 1200, height: 800 } });
  await page.goto(await orvel.nextWindow());
  await page.getByRole("link", { name: "Connect", exact: true }).click();
  await page.getByRole("link", { name: "Hosting platforms" }).click();
  await page.getByText("Connected to site-0").waitFor();

  /** From an event until the window has been painted. */
  await page.evaluate(() => {
    const delays: number[] = [];
    Object.assign(window, { delays });
    const measure = ({ timeStamp }: Event) =>
      requestAnimationFrame(() => setTimeout(() => delays.push(performance.now() - timeStamp)));
    for (const type of ["keydown", "wheel"]) window.addEventListener(type, measure, { capture: true, passive: true });
  });
  const readMedian = () =>
    page.evaluate(() => {
      const { delays } = window as unknown as { delays: number[] };
      return delays.splice(0).sort((one, other) => one - other)[10];
    });
  const measureTyping = async () => {
    // The pause after which the list follows lies between some of the letters.
    for (const delay of [30, 510]) await page.keyboard.type("site-123-4", { delay });
    await page.keyboard.press("Control+A");
    await page.keyboard.press("Delete");
    return await readMedian();
  };
  await page.getByRole("searchbox").focus();
  await expect.poll(measureTyping, { timeout: 40_000 }).toBeLessThan(100);

  await page.getByText("Connected to site-0").hover();
  const measureScrolling = async () => {
    for (let step = 0; step < 21; step++) await page.mouse.wheel(0, step % 2 ? -300 : 1500);
    return await readMedian();
  };
  await expect.poll(measureScrolling).toBeLessThan(100);
});
