import { beforeEach, expect, test, vi } from "vitest";
import { HooksMain } from "../../shared/hooks/HooksMain.ts";
import { filters } from "../../shared/hooks/HooksMain.ts";
import { orvelLogger } from "../../node/orvelLogger.ts";
import type { MenuItem } from "../../shell/shell.ts";
import { analyticsV2 } from "../platform/analytics/analyticsV2.ts";
import type { Services } from "./Services.ts";
import { AppMenu } from "./AppMenu.ts";

let shownMenu: MenuItem[];
/**
 * Read anew each time the menu is built, so a test can switch it between two calls of `initMenu`.
 */
let isDeveloper: boolean;
const showMessageBox = vi.fn<(window: unknown, options: { message: string }) => Promise<void>>();
const findRelease = vi.fn<Services["updater"]["findRelease"]>();
const showPrompt = vi.fn<() => void>();
const tell = vi.fn<Services["errorHandler"]["tell"]>();
const sendIPCEvent = vi.fn<(...message: unknown[]) => void>();

/**
 * Holds just the services that these tests reach. The platform is fixed, so results are the same
 * on any machine.
 */
const menu = new AppMenu(
  {
    addonDevelopment: { isEnabled: () => isDeveloper },
    desktopShell: {
      dialogs: { showMessageBox },
      menus: { setApplicationMenu: (items: MenuItem[]) => (shownMenu = items) },
    },
    errorHandler: { tell },
    orvelLogger,
    sendIPCEvent,
    updater: { findRelease, showPrompt },
  } as unknown as Services,
  "linux",
);

beforeEach(() => {
  vi.clearAllMocks();
  filters.clear();
  isDeveloper = false;
});

const labels = () => shownMenu.map(({ label }) => label);

/**
 * Builds the menu first, so a test need not call `initMenu`. A label that does not exist makes the
 * test fail with a TypeError.
 */
function choose(menuLabel: string, label: string): void {
  menu.initMenu();
  shownMenu.find((each) => each.label === menuLabel)!.submenu!.find((item) => item.label === label)!.click!();
}

test("add-ons add menus, and one that fails takes nothing away", () => {
  HooksMain.addFilter("appMenu", (menus, platform) => [...menus, { label: `Notes on ${platform}` }]);
  HooksMain.addFilter("appMenu", () => {
    throw new Error("Out of notes");
  });
  // A result that is not a list is dropped like an error, and the next filter still gets the menus
  // from before.
  HooksMain.addFilter("appMenu", () => ({ label: "Not a list" }) as unknown as MenuItem[]);
  HooksMain.addFilter("appMenu", (menus) => [...menus, { label: "Last" }]);
  menu.initMenu();
  // Menus of add-ons come after Help, in the order in which their filters were added.
  expect(labels()).toEqual(["Orvel", "File", "Edit", "View", "Window", "Help", "Notes on linux", "Last"]);

  isDeveloper = true;
  menu.initMenu();
  expect(labels()).toContain("Develop");
});

// The three answers of `findRelease` are tried in turn: no release, a release, and a failure.
test("whoever asks for updates hears whether there is one, or that nobody can tell", async () => {
  findRelease.mockResolvedValueOnce(null);
  await menu.checkForUpdate();
  expect(showMessageBox.mock.lastCall![1].message).toBe("You are on the latest version of Orvel.");

  findRelease.mockResolvedValueOnce({ version: "10.3.0", url: "", changelogUrl: "" });
  await menu.checkForUpdate();
  expect(showPrompt).toHaveBeenCalledTimes(1);

  const error = new Error("The server can't be reached.");
  findRelease.mockRejectedValueOnce(error);
  await menu.checkForUpdate();
  expect(tell).toHaveBeenCalledWith({ title: "Orvel could not check for updates", error });
  // The one message is from the first check; neither a found release nor a failure may claim that
  // Orvel is up to date.
  expect(showMessageBox).toHaveBeenCalledTimes(1);
});

test("what is chosen from the first two menus is counted", () => {
  // With the spy in place nothing is really recorded. The event carries the item's label as its
  // name.
  const trackEvent = vi.spyOn(analyticsV2, "trackEvent").mockReturnValue();
  choose("File", "Add new site");
  expect(trackEvent.mock.calls).toEqual([["v2_menu_bar_item_click", { name: "Add new site" }]]);
  expect(sendIPCEvent).toHaveBeenCalledWith("goToRoute", "/main/create-site");
});
