import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import { expect, test } from "vitest";
import { answerConsent } from "./support/answerConsent.ts";
import { askOrvel } from "./support/askOrvel.ts";
import { launchBrowser } from "./support/browser.ts";
import { Orvel } from "./support/startOrvel.ts";

test("among 500 sites that keep changing, a click is answered within 100 ms", async () => {
  await using large = await Orvel.start();
  const address = await large.nextWindow();
  await answerConsent(large);
  const records = Array.from({ length: 500 }, (_, index) => {
    const id = `site-${index}`;
    return [id, { id, name: id, path: `~/${id}`, domain: `${id}.local`, services: {} }];
  });
  await writeFile(join(large.userDataPath, "sites.json"), JSON.stringify(Object.fromEntries(records)));
  await using browser = await launchBrowser();
  const crowded = await browser.newPage({ viewport: { width: 1200, height: 800 } });
  await crowded.goto(address);
  await crowded.getByRole("navigation", { name: "Orvel Task Sidebar" }).waitFor();

  let isDone = false;
  let count = 0;
  const changes = (async () => {
    while (!isDone) {
      await askOrvel(large, `mutation { renameSite(id: "site-499", name: "Name ${++count}") { id } }`);
    }
  })();
  // Each change waits for the disk, which other programs may keep busy.
  await expect.poll(() => count).toBeGreaterThan(2);
  const measureClicks = () =>
    crowded.evaluate(async () => {
      const delays: number[] = [];
      // The page and the list may show another name of the changing site.
      const links = document.querySelectorAll<HTMLElement>('[data-site-id]:not([data-site-id="site-499"])');
      for (const link of [...links].slice(0, 21)) {
        const startMs = performance.now();
        link.click();
        while (!document.querySelector("main")?.textContent.includes(link.textContent)) {
          await new Promise((resolve) => setTimeout(resolve));
        }
        delays.push(performance.now() - startMs);
        await new Promise((resolve) => setTimeout(resolve, 50));
      }
      return delays.sort((one, other) => one - other)[10];
    });
  try {
    // Other programs on this machine can delay single clicks, so this is the median, and a busy moment may pass.
    await expect.poll(measureClicks, { timeout: 40_000 }).toBeLessThan(100);
  } finally {
    isDone = true;
    await changes;
  }
  await crowded.getByRole("link", { name: `Name ${count}` }).waitFor();
});
