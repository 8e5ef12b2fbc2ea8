/*
 * Finds the applications that can serve as a browser, judged by the property list in each bundle.
 * The folders are searched first, then `plutil` turns every list into JSON, and applications that
 * can't be read are dropped. The `appId` is the path of the bundle, which `BrowserManagerService`
 * passes to `open -a`.
 */
import { readdir } from "node:fs/promises";
import { homedir } from "node:os";
import { basename, join } from "node:path";
import type { InstalledBrowser } from "../../../shared/types/InstalledBrowser.ts";
import { execPromise } from "../../../node/commands/execPromise.ts";

/** What an application says about itself. */
interface PropertyList {
  CFBundleName?: string;
  /** It has no icon in the Dock. */
  LSUIElement?: unknown;
  CFBundleURLTypes?: { CFBundleURLSchemes?: string[] }[];
  CFBundleDocumentTypes?: { CFBundleTypeName?: string; LSItemContentTypes?: string[] }[];
}

const defaultFolders = ["/Applications", "/System/Applications", join(homedir(), "Applications")];

export async function findMacBrowsers(folders = defaultFolders): Promise<InstalledBrowser[]> {
  const applications = await Promise.all(folders.map((folder) => listApplications(folder)));
  const browsers = await Promise.all(applications.flat().map(readBrowser));
  const byName = new Map<string, InstalledBrowser>();
  // Of two applications with the same name, the one from the earlier folder stays.
  for (const browser of browsers) if (browser && !byName.has(browser.name)) byName.set(browser.name, browser);
  return [...byName.values()];
}

/** Also looks one folder deeper, for example into `Utilities`. */
async function listApplications(folder: string, isInner = false): Promise<string[]> {
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
  const paths = await Promise.all(
    entries.map(async (entry) => {
      const path = join(folder, entry.name);
      // A bundle is a folder too, but it is not searched, so applications inside another one don't
      // appear.
      if (entry.name.endsWith(".app")) return [path];
      // `Tools/Two.app` is found, but `Tools/More/Three.app` is not.
      return entry.isDirectory() && !isInner ? await listApplications(path, true) : [];
    }),
  );
  return paths.flat();
}

async function readBrowser(path: string): Promise<InstalledBrowser | null> {
  try {
    // The lone `-` after `-o` sends the result to the standard output instead of overwriting the
    // application's own file.
    const json = await execPromise("plutil", ["-convert", "json", "-o", "-", join(path, "Contents", "Info.plist")]);
    const list = JSON.parse(json) as PropertyList;
    return isBrowser(list) ? { name: list.CFBundleName ?? basename(path, ".app"), appId: path } : null;
  } catch {
    // Many applications have values that JSON can't express.
    return null;
  }
}

/**
 * Requires both web schemes, so a mail program with `mailto` and `http` is left out. Any truthy
 * `LSUIElement` excludes an application, whether it is a boolean or a text such as `"1"`.
 */
function isBrowser(list: PropertyList): boolean {
  const schemes = (list.CFBundleURLTypes ?? []).flatMap((type) => type.CFBundleURLSchemes ?? []);
  const opensPages = (list.CFBundleDocumentTypes ?? []).some(
    ({ CFBundleTypeName: name = "", LSItemContentTypes: types = [] }) =>
      types.includes("public.html") || types.includes("public.xhtml") || /html/i.test(name),
  );
  return !list.LSUIElement && schemes.includes("http") && schemes.includes("https") && opensPages;
}
