/*
 * Drives the layer in a real browser, mostly by keyboard, and checks what it answers and where the
 * focus ends up. One server and browser serve all tests, while each test gets a new context and
 * page. The helpers reach the page through `window.layer`, which stands for the main process: it
 * asks questions under a key, gives notices and records calls. A test asks, acts as a user would
 * and then reads the answer under the same key. Errors thrown in the page fail the test in which
 * they occurred.
 */
import type { Page } from "playwright-core";
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, test } from "vitest";
import { findAccessibilityFaults } from "../../../../test/support/findAccessibilityFaults.ts";
import type { LayerQuestions, WireMenuItem } from "../../protocol.ts";
import { serveTestPage } from "./testing/openTestPage.ts";

let site: Awaited<ReturnType<typeof serveTestPage>>;
let page: Page;
/**
 * Filled by the page's error events and emptied after each test, so no error is blamed on a later
 * one.
 */
const faults: string[] = [];

beforeAll(async () => {
  site = await serveTestPage();
});
afterAll(() => site.close());

beforeEach(async () => {
  // The paste test writes to the clipboard from within the page, which needs these permissions.
  const context = await site.browser.newContext({ permissions: ["clipboard-read", "clipboard-write"] });
  page = await context.newPage();
  page.on("pageerror", (error) => faults.push(error.message));
  await page.goto(site.address);
});
afterEach(async () => {
  // Closed before the errors are looked at, because the throw below would otherwise leave the
  // context open.
  await page.context().close();
  const message = faults.splice(0).join("\n");
  if (message) throw new Error(message);
});

/**
 * The arguments are copied into the page, so they must be plain data. The key is the test's own
 * name for the question, by which it later reads the answer or withdraws it.
 */
const ask = <Name extends keyof LayerQuestions>(key: string, name: Name, ...args: Parameters<LayerQuestions[Name]>) =>
  page.evaluate(([key, name, args]) => window.layer.ask(key, name, ...(args as never)), [key, name, args] as const);
const answerOf = (key: string) => page.evaluate((key) => window.layer.answerOf(key), key);
const withdraw = (key: string) => page.evaluate((key) => window.layer.withdraw(key), key);
const showMenuBar = (items: WireMenuItem[]) => page.evaluate((items) => window.layer.notice("menuBar", items), items);
const calls = () => page.evaluate(() => window.layer.calls);
const press = async (...keys: string[]) => {
  for (const key of keys) await page.keyboard.press(key);
};
/**
 * Elements of the test page are known by their id. Buttons of the layer that have none are known
 * by their text.
 */
const focused = () => page.evaluate(() => document.activeElement?.id || document.activeElement?.textContent);

/**
 * Holds one of each kind that keyboard and shortcuts must tell apart: a plain item, a disabled
 * one, a separator, a submenu and an item with a role in place of an id.
 */
const menus: WireMenuItem[] = [
  {
    label: "File",
    submenu: [
      { label: "Add new site", accelerator: "CmdOrCtrl+N", id: 1 },
      { label: "Export", accelerator: "CmdOrCtrl+E", id: 2, enabled: false },
      { type: "separator" },
      {
        label: "Open recent",
        submenu: [
          { label: "Bakery", id: 3 },
          { label: "Dental", id: 4 },
        ],
      },
    ],
  },
  { label: "Edit", submenu: [{ label: "Paste", accelerator: "CmdOrCtrl+V", role: "paste" }] },
];

describe("message boxes", () => {
  const options = {
    title: "Confirm",
    message: "Are you sure?",
    buttons: ["Yes", "No"],
    checkboxLabel: "Don't show me this again.",
  };

  test("are answered by keyboard alone and give the focus back", async () => {
    await page.locator("#field").focus();
    await ask("quit", "messageBox", options);
    expect(await focused()).toBe("Yes");
    // Tab through the whole box and back to the start: the page below can't be reached.
    await press("Tab", "Tab", "Tab", "Space", "Tab", "Tab", "Tab", "Enter");
    // Index 1 is "No". Cancelling would give the same here, because without a `cancelId` the last
    // button that isn't the main one counts.
    expect(await answerOf("quit")).toEqual({ response: 1, checkboxChecked: true });
    expect(await focused()).toBe("field");
  });

  // The 7 belongs to no button and must come back unchanged. In the second case "No" is the main
  // button, which leaves index 0 for Escape.
  test.each([
    ["the answer that was named", { ...options, cancelId: 7 }, 7],
    ["else never the main one", { ...options, defaultId: 1 }, 0],
  ])("give on Escape %s", async (_, boxOptions, response) => {
    await ask("box", "messageBox", boxOptions);
    await press("Escape");
    expect(await answerOf("box")).toEqual({ response, checkboxChecked: false });
  });

  test("queue, and go when they are withdrawn, shown or not", async () => {
    await ask("first", "errorBox", "First", "It failed.");
    await ask("second", "errorBox", "Second", "It failed.");
    await ask("third", "errorBox", "Third", "It failed.");
    // This one is still waiting behind the first, so it must leave the queue without ever being
    // drawn.
    await withdraw("second");
    await page.getByRole("alertdialog", { name: "First" }).waitFor();
    expect(await page.getByRole("alertdialog").count()).toBe(1);
    await withdraw("first");
    await page.getByRole("alertdialog", { name: "Third" }).waitFor();
    await press("Enter");
    // Polled, because an answered box stays in the page until it has faded out.
    await expect.poll(() => page.getByRole("alertdialog").count()).toBe(0);
  });

  test("are not answered by a key that was pressed before they opened", async () => {
    await page.keyboard.down("Enter");
    await ask("box", "messageBox", options);
    // A second press without a release in between is a repeat, as from a key held down. It lands
    // on the focused "Yes" and must not click it.
    await page.keyboard.down("Enter");
    await page.keyboard.up("Enter");
    await press("Escape");
    // The repeated Enter would have given 0. Getting 1 shows that Escape was the first answer.
    expect(await answerOf("box")).toMatchObject({ response: 1 });
  });

  test("keep their buttons in view below a long text that the keyboard can scroll", async () => {
    // Sixty lines overflow the height, and 300 characters without a space would overflow the width
    // if they didn't wrap.
    await ask("error", "errorBox", "Unable to start site.", `${"x".repeat(300)}\n`.repeat(60));
    const close = page.getByRole("button", { name: "Close" });
    const box = (await close.boundingBox())!;
    expect(box.y + box.height).toBeLessThan(page.viewportSize()!.height);
    await press("Shift+Tab", "End");
    // The text has this tab index only while it is too long for its box, so finding it also proves
    // that the overflow was noticed.
    const text = page.locator("[role=alertdialog] [tabindex='0']");
    await expect.poll(() => text.evaluate((element) => element.scrollTop)).toBeGreaterThan(500);
    expect(await text.evaluate((element) => element.scrollWidth - element.clientWidth)).toBe(0);
  });
});

describe("menus", () => {
  test("a submenu is walked and chosen from by keyboard", async () => {
    await page.locator("#button").focus();
    await ask("menu", "popupMenu", menus[0]!.submenu!, { x: 100, y: 100 });
    // Skips the disabled item, enters the submenu, goes back, enters it again and chooses by first letter.
    await press("ArrowDown", "ArrowDown", "ArrowRight", "ArrowLeft", "ArrowRight", "d", "Enter");
    // The id of "Dental", which the letter "d" reaches once the submenu has been entered for the
    // second time.
    expect(await answerOf("menu")).toBe(4);
    expect(await focused()).toBe("button");
  });

  test("stay inside the window, and a press outside only closes them", async () => {
    // The title serves as a record that can be read after the press; it changes only if the click
    // gets through to the button.
    await page.evaluate(() =>
      document.querySelector("#button")!.addEventListener("click", () => (document.title = "clicked")),
    );
    const { width, height } = page.viewportSize()!;
    // Five pixels from the corner there is no room for the menu, so it has to be moved back
    // inside.
    await ask("menu", "popupMenu", menus[0]!.submenu!, { x: width - 5, y: height - 5 });
    const box = (await page.getByRole("menu").boundingBox())!;
    expect(box.x + box.width).toBeLessThanOrEqual(width);
    expect(box.y + box.height).toBeLessThanOrEqual(height);
    // Playwright would otherwise wait until nothing covers the button. The press has to land while
    // the menu is open.
    await page.locator("#button").click({ force: true });
    expect(await answerOf("menu")).toBe(null);
    expect(await page.title()).not.toBe("clicked");
  });

  test("close when a dialog opens", async () => {
    await ask("menu", "popupMenu", menus[0]!.submenu!, {});
    await ask("error", "errorBox", "Failed", "It failed.");
    // Null means that nothing was chosen: asking a question closes the open popup before the
    // dialog is queued.
    expect(await answerOf("menu")).toBe(null);
    expect(await focused()).toBe("Close");
  });

  test("the bar opens by F10, moves along, and gives the chosen item and the focus back", async () => {
    await showMenuBar(menus);
    await page.locator("#field").focus();
    // F10 goes to "File", the right arrow to "Edit", and the down arrow opens that menu. The left
    // arrow then moves back and opens "File" at its first item, which Enter chooses.
    await press("F10", "ArrowRight", "ArrowDown", "ArrowLeft");
    await page.getByRole("menu", { name: "File" }).waitFor();
    await press("Enter");
    expect(await calls()).toEqual([["clickMenu", 1]]);
    expect(await focused()).toBe("field");
  });

  test("a press beside the active bar leaves the field that had the focus, as any press does", async () => {
    await showMenuBar(menus);
    // Appends each event to the title, so that both their number and their order can be checked.
    await page.evaluate(() => {
      const field = document.querySelector("#field")!;
      for (const type of ["focus", "blur"]) field.addEventListener(type, () => (document.title += ` ${type}`));
    });
    await page.locator("#field").focus();
    await press("F10", "ArrowRight");
    await page.locator("#button").click();
    // The field sees one focus and one blur. It must not notice that the bar borrowed the focus,
    // but must notice the press on the button.
    expect(await page.title()).toBe("Layer focus blur");
    expect(await focused()).toBe("button");
  });

  test("shortcuts of closed menus act, except disabled ones and below a dialog", async () => {
    await showMenuBar(menus);
    // The second shortcut belongs to the disabled "Export". Together with the one pressed below
    // the dialog, it must add nothing to the single recorded call.
    await press("Control+n", "Control+e");
    await ask("error", "errorBox", "Failed", "It failed.");
    await press("Control+n");
    expect(await calls()).toEqual([["clickMenu", 1]]);
  });

  test("a right click in a field pastes without the field noticing that it was left", async () => {
    await page.evaluate(async () => {
      window.layer.notice("contextMenu", { copy: true, inspect: false });
      await navigator.clipboard.writeText("Bakery");
      // Leaves a mark if the field ever loses the focus, even if it gets it back at once.
      document.querySelector("#field")!.addEventListener("blur", () => (document.title = "left"));
    });
    const field = page.getByLabel("Site name");
    await field.selectText();
    await field.click({ button: "right" });
    await page.getByRole("menuitem", { name: "Paste" }).click();
    await expect.poll(() => field.inputValue()).toContain("Bakery");
    expect(await page.title()).not.toBe("left");
    expect(await focused()).toBe("field");
  });

  test("a right click shows the menu of what was clicked, where it has one", async () => {
    await page.evaluate(() => {
      window.layer.notice("contextMenu", { copy: true, inspect: true });
      // The id 0 is falsy, so this also shows that an answer of 0 isn't taken for no choice.
      const rename = [{ label: "Rename", id: 0 }];
      document
        .querySelector("#text")!
        .addEventListener("contextmenu", () => window.layer.ask("menu", "popupMenu", rename, {}));
    });
    await page.locator("#text").click({ button: "right" });
    await page.getByRole("menuitem", { name: "Rename" }).click();
    expect(await answerOf("menu")).toBe(0);
  });

  test("a right click offers to inspect where that is on, and nothing where there is nothing to do", async () => {
    await page.evaluate(() => window.layer.notice("contextMenu", { copy: true, inspect: false }));
    // With inspecting off and nothing selected at this point, no item would remain, so no menu may
    // appear.
    await page.mouse.click(300, 300, { button: "right" });
    expect(await page.getByRole("menu").count()).toBe(0);
    await page.evaluate(() => window.layer.notice("contextMenu", { copy: true, inspect: true }));
    await page.mouse.click(300, 300, { button: "right" });
    // A second right click moves the menu there immediately.
    await page.mouse.click(20, 400, { button: "right" });
    await page.getByRole("menuitem", { name: "Inspect element" }).click();
    // The position is that of the second right click, not of the first.
    expect(await calls()).toEqual([["inspect", 20, 400]]);
  });
});

describe("file dialogs", () => {
  const zips = { name: "Zip Archives", extensions: ["zip", "tar.gz"] };
  const row = (name: string) => page.getByRole("option", { name });

  test("a file is found and chosen by keyboard", async () => {
    await ask("file", "openDialog", { filters: [zips] });
    await row("Downloads").waitFor();
    // The letters lead to "Downloads" by the beginning of its name, and Enter then opens the
    // folder.
    await press("d", "o", "w", "Enter");
    await row("bakery-photos").waitFor();
    // The arrow key skips the files that don't match the filter.
    await press("End", "ArrowUp", "ArrowUp", "Enter");
    expect(await answerOf("file")).toEqual({
      canceled: false,
      filePaths: ["/home/ada/Downloads/bakery-photos.tar.gz"],
    });
  });

  test("several files are chosen, others and folders left out", async () => {
    const defaultPath = "/home/ada/Downloads";
    await ask("files", "openDialog", { defaultPath, filters: [zips], properties: ["openFile", "multiSelections"] });
    await row("bakery-export").click();
    await row("harbour-dental").click({ modifiers: ["Shift"] });
    // The Shift click selected the range from the first row to the second. This row lies within it
    // and is taken out again.
    await row("bakery-photos").click({ modifiers: ["Control"] });
    // A file that the filter excludes can't be selected. `force` clicks it although Playwright may
    // not consider it ready for a click.
    await row("menu.pdf").click({ modifiers: ["Control"], force: true });
    await press("Enter");
    const filePaths = [`${defaultPath}/bakery-export.zip`, `${defaultPath}/harbour-dental.zip`];
    expect(await answerOf("files")).toEqual({ canceled: false, filePaths });
  });

  test("a new folder is made and chosen; one that can't be read leaves the dialog usable", async () => {
    await ask("folder", "openDialog", { defaultPath: "/", properties: ["openDirectory", "createDirectory"] });
    // The folder can't be read. The error must appear in the dialog, and nothing may be chosen
    // until another path works.
    await page.getByLabel("Path").fill("/secret");
    await press("Enter");
    await page.getByText("You don’t have permission").waitFor();
    expect(await page.getByRole("button", { name: "Choose" }).isDisabled()).toBe(true);
    await page.getByLabel("Path").fill("~/Desktop");
    await press("Enter");
    await page.getByText("This folder is empty.").waitFor();
    await page.getByRole("button", { name: "New folder" }).click();
    // A slash would make this a path. The name is refused and the input stays open for a better
    // one.
    await page.keyboard.type("a/b");
    await press("Enter");
    await page.getByText("A name can’t contain “/”.").waitFor();
    await page.getByLabel("Name", { exact: true }).fill("Sites");
    await press("Enter");
    // The new folder is opened as soon as it is made, so "Choose" then returns it and not the
    // Desktop.
    await expect.poll(() => page.getByLabel("Path").inputValue()).toBe("/home/ada/Desktop/Sites");
    await page.getByRole("button", { name: "Choose" }).click();
    expect(await answerOf("folder")).toEqual({ canceled: false, filePaths: ["/home/ada/Desktop/Sites"] });
  });

  test("saving keeps the ending, and asks before it replaces a file", async () => {
    await ask("save", "saveDialog", { defaultPath: "/home/ada/Downloads/Bakery.zip", filters: [zips] });
    await row("menu.pdf").waitFor();
    // The second name begins with a dot, which must not be taken for the start of an ending: it
    // becomes ".hidden.zip".
    for (const name of ["harbour-dental", ".hidden"]) {
      await page.keyboard.type(name);
      await press("Enter");
      await page.getByRole("alertdialog", { name: `Replace “${name}.zip”?` }).waitFor();
      // Refuses only the replacement. The save dialog stays open with the focus in the name, ready
      // for another try.
      await press("Escape");
      expect(await focused()).toBe(await page.getByLabel("Name", { exact: true }).getAttribute("id"));
      // Selects the whole name, so the next text replaces the ending too and the dialog has to add
      // it again, as in "spring" to "spring.zip".
      await press("Control+a");
    }
    await page.keyboard.type("spring");
    await press("Enter");
    expect(await answerOf("save")).toEqual({ canceled: false, filePath: "/home/ada/Downloads/spring.zip" });
  });

  test("thousands of files are walked while few are drawn", async () => {
    await ask("file", "openDialog", { defaultPath: "/home/ada/Orvel Sites" });
    await row("site-0001").waitFor();
    await press("End");
    await row("site-5000").waitFor();
    // The list holds 5000 files, but only the rows around the visible part may exist in the page.
    expect(await page.getByRole("option").count()).toBeLessThan(60);
    await press("Escape");
    expect(await answerOf("file")).toEqual({ canceled: true, filePaths: [] });
  });
});

test.each(["theme--light", "theme--dark"])(
  "nothing that the layer draws fails the accessibility check in %s",
  async (theme) => {
    await page.evaluate((name) => (document.documentElement.className = name), theme);
    const check = async (scene: string) => {
      // The scene is on both sides of the comparison so that a failure names the scene along with
      // what was found.
      expect({ scene, found: await findAccessibilityFaults(page) }).toEqual({ scene, found: [] });
    };

    await showMenuBar(menus);
    // Opens "File", goes to its last item and enters the submenu, so that the bar and both levels
    // of menus are checked together.
    await press("F10", "ArrowDown", "End", "ArrowRight");
    await page.getByRole("menuitem", { name: "Bakery" }).waitFor();
    await check("menu bar");
    await press("Escape", "Escape", "Escape");
    await ask("box", "messageBox", {
      type: "warning",
      title: "Confirm",
      message: "Sure?",
      detail: "It is final.",
      buttons: ["Yes", "No"],
      checkboxLabel: "Again",
    });
    await check("message box");
    await press("Escape");
    // Eighty lines make the text scroll, which gives it a tab stop and lines that the short box
    // above doesn't have.
    await ask("error", "errorBox", "Failed", "line\n".repeat(80));
    await check("error box");
    await press("Escape");
    await ask("save", "saveDialog", {
      defaultPath: "/home/ada/Downloads",
      filters: [
        { name: "Zip", extensions: ["zip"] },
        { name: "All", extensions: ["*"] },
      ],
    });
    await page.getByRole("option", { name: "bakery-export" }).click();
    await check("file dialog");
  },
);
