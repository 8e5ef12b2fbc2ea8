import { join } from "node:path";
import type { Page } from "playwright-core";
import type { ipcAsync as ask } from "../../app/renderer/_helpers/ipcAsync.ts";
import type { ImportAnalysis } from "../../app/shared/types/ImportAnalysis.ts";
import type { ImportManifest } from "../../app/shared/types/ImportManifest.ts";
import type { ImportSiteSettings } from "../../app/shared/types/ImportSiteSettings.ts";
import type { ToastRequest } from "../../app/shared/types/ToastRequest.ts";
import { type AddedSite, findSite } from "./addSite.ts";
import type { Orvel } from "./startOrvel.ts";

/** Asks what an archive is and what it says about its site, like the window. Throws if it can't be imported. */
export async function readArchive(mainWindow: Page, archive: string): Promise<ImportManifest> {
  return await mainWindow.evaluate(async (path) => {
    const { ipcAsync } = window.require("@gettarnwell/orvel/renderer") as { ipcAsync: typeof ask };
    const analysis: ImportAnalysis = await ipcAsync("import:analyze", { archive: path });
    if ("error" in analysis) throw new Error(analysis.error.message);
    return await ipcAsync("importGetManifest", path, analysis);
  }, archive);
}

/** Starts an import like the window. Returns the reason if it fails, and nothing when it is done. */
export async function startImport(mainWindow: Page, settings: ImportSiteSettings): Promise<string | undefined> {
  return await mainWindow.evaluate(async (argument) => {
    const toast = new Promise<ToastRequest>((resolve) => {
      const stopListening = window.desktopShell.on("showToast", (_event, request: ToastRequest) => {
        // A repair is on its way.
        if (typeof request.message === "string" && request.message.includes("Attempting to repair")) return;
        stopListening();
        resolve(request);
      });
    });
    window.desktopShell.send("importSite", argument);
    const { toastType, message } = await toast;
    if (toastType === "success") return undefined;
    return typeof message === "string" ? message : message?.message;
  }, settings);
}

/** Imports an archive under a new name and waits for the site. Throws if that fails. */
export async function importSite(
  orvel: Orvel,
  mainWindow: Page,
  archive: string,
  name: string,
  more: Partial<ImportSiteSettings> = {},
): Promise<AddedSite> {
  const manifest = await readArchive(mainWindow, archive);
  const place = { siteName: name, siteDomain: `${name}.local`, sitePath: join(orvel.home, "Sites", name) };
  const failure = await startImport(mainWindow, { ...manifest, ...place, ...more });
  if (failure) throw new Error(failure);
  return await findSite(orvel, name);
}
