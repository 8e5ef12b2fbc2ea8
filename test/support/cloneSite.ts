/*
 * Sends the request from the main window's page, then polls the application's recorded acts until
 * a new error box or the success notification shows up.
 */
import { setTimeout as delay } from "node:timers/promises";
import type { Page } from "playwright-core";
import { type AddedSite, findSite } from "./addSite.ts";
import type { Orvel } from "./startOrvel.ts";

/** Requests a copy like the main window and waits for it. Throws on an error box, which needs a prepared answer. */
export async function cloneSite(
  orvel: Orvel,
  mainWindow: Page,
  { id }: AddedSite,
  newSiteName: string,
): Promise<AddedSite> {
  const listErrors = async () => (await orvel.acts()).filter(({ act }) => act === "errorBox");
  // Earlier error boxes stay in the list. With two of them before the request, index 2 is the
  // first that counts.
  const errorCount = (await listErrors()).length;
  const request = { site: { id }, newSiteName };
  await mainWindow.evaluate((argument) => window.desktopShell.send("sites:clone", argument), request);
  for (;;) {
    const error = (await listErrors())[errorCount];
    if (error) throw new Error(error.args.join(" "));
    const acts = await orvel.acts();
    const title = `${newSiteName} Added`;
    if (acts.some(({ act, args }) => act === "notification" && (args[0] as { title: string }).title === title)) {
      const copy = await findSite(orvel, newSiteName);
      // The path may start with "~", which file functions don't expand, so the home folder takes
      // its place.
      return { ...copy, path: copy.path.replace("~", orvel.home) };
    }
    await delay(50);
  }
}
