import { existsSync, mkdirSync, readFileSync, readlinkSync, writeFileSync } from "node:fs";
import { rm } from "node:fs/promises";
import { delimiter, dirname, join } from "node:path";
import { chromium, type Page } from "playwright-core";
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from "vitest";
import { buildPages } from "../testing/buildPages.ts";
import { startApplication, type TestApplication } from "../testing/startApplication.ts";
import { startDisplay } from "../testing/startDisplay.ts";
import { createTemporaryFolder } from "../testing/temporaryFolder.ts";
import { findBrowser } from "./findBrowser.ts";

let pagesPath: string;
let display: Awaited<ReturnType<typeof startDisplay>>;

beforeAll(async () => {
  [pagesPath, display] = await Promise.all([buildPages(), startDisplay()]);
});
afterAll(async () => {
  display.end();
  await rm(pagesPath, { recursive: true });
});

/** Ubuntu forbids the sandbox to the browser that tests get there. */
const command = `exec "${findBrowser()}" "$@" --no-sandbox`;

/** Wraps the browser so that it also opens a debugging port, which the test connects to. */
function createOpenBrowser(): string {
  const path = join(createTemporaryFolder(), "browser");
  writeFileSync(path, `#!/bin/sh\n${command} --remote-debugging-port=0\n`, { mode: 0o755 });
  return path;
}

function start(userDataPath: string, browser = createOpenBrowser(), more = {}): Promise<TestApplication> {
  const env = { DISPLAY: display.name, WAYLAND_DISPLAY: "", ORVEL_BROWSER: browser, ...more };
  return startApplication({ userDataPath, pagesPath, env });
}

async function openWindow(application: TestApplication): Promise<void> {
  await application.run((shell, kept) => {
    kept.events = [];
    kept.window = shell.windows.open({
      page: "app",
      title: "Test",
      width: 700,
      height: 500,
      backgroundColor: "white",
      rememberBoundsAs: "main",
    });
    kept.window.on("close", (event: { preventDefault(): void }) => {
      kept.events.push("close");
      if (kept.mustStay) event.preventDefault();
    });
    for (const event of ["ready-to-show", "closed"]) kept.window.on(event, () => kept.events.push(event));
  });
  await waitForEvents(application, ["ready-to-show"]);
}

async function waitForEvents(application: TestApplication, events: string[]): Promise<void> {
  await expect.poll(() => application.run((_shell, kept) => kept.events)).toEqual(events);
}

async function findPage(userDataPath: string): Promise<Page> {
  const browser = await vi.waitFor(
    () => {
      const [port] = readFileSync(join(userDataPath, "browser/DevToolsActivePort"), "utf8").split("\n");
      return chromium.connectOverCDP(`http://127.0.0.1:${port}`);
    },
    { timeout: 20_000 },
  );
  onTestFinished(() => browser.close());
  // Without a listener, the test's own connection would answer the browser's question.
  browser.contexts()[0]?.on("dialog", () => undefined);
  return await vi.waitUntil(() => browser.contexts()[0]?.pages()[0], { timeout: 20_000 });
}

/** While the browser runs, a link in its profile contains its process id. */
function findBrowserProcess(userDataPath: string): number | null {
  try {
    return Number(readlinkSync(join(userDataPath, "browser/SingletonLock")).split("-").at(-1));
  } catch {
    return null;
  }
}

const closeAsUser = (page: Page) => page.close({ runBeforeUnload: true });

test("a window is asked before its user closes it, and keeps its page when it stays", async () => {
  const userDataPath = createTemporaryFolder();
  const application = await start(userDataPath);
  await openWindow(application);
  const page = await findPage(userDataPath);
  // The page closes without a question while it loads, or before the window is attached to it. Being idle leaves the
  // application the time to hear that the page has loaded.
  await page.waitForLoadState("networkidle");
  await page.waitForFunction(() => !dispatchEvent(new Event("beforeunload", { cancelable: true })));

  await application.run((_shell, kept) => (kept.mustStay = true));
  await page.evaluate(() => (document.title = "Changed"));
  await closeAsUser(page);
  await waitForEvents(application, ["ready-to-show", "close"]);
  // While the browser's question is still open, `page.title()` gives an empty text instead of waiting.
  expect(await page.evaluate(() => document.title)).toBe("Changed");

  await page.reload();
  expect(await page.title()).toBe("Test");

  // If the page goes without a question, as after a crash, the window opens again.
  await page.close();
  await waitForEvents(application, ["ready-to-show", "close", "close"]);
  const again = await findPage(userDataPath);
  await again.getByRole("heading").waitFor();

  await application.run((_shell, kept) => (kept.mustStay = false));
  await closeAsUser(again);
  await waitForEvents(application, ["ready-to-show", "close", "close", "close", "closed"]);
});

test("a window opens also in a snap, which reaches no hidden folder but its own", async () => {
  const home = createTemporaryFolder();
  const snap = join(home, "snap/bin/chromium");
  mkdirSync(dirname(snap), { recursive: true });
  const script = `#!/bin/sh\ncase "$*" in *=${home}/.*) exit 21 ;; esac\n${command}\n`;
  writeFileSync(snap, script, { mode: 0o755 });
  const more = { HOME: home, PATH: dirname(snap) + delimiter + process.env.PATH };
  // People name it as they do in a terminal.
  const application = await start(join(home, ".config/Test"), "chromium", more);
  await openWindow(application);
  expect(application.output).toBe("");
});

test("people read what to install when the browser can't run, with and without a terminal", async () => {
  const log = join(createTemporaryFolder(), "log");
  const application = await start(createTemporaryFolder(), "/bin/false", { ORVEL_SHELL_LOG: log });
  await application.run(({ dialogs }) => dialogs.showErrorBox("Title", "It failed."));
  const advice = "The browser ended with code 1. If it does so again, install Google Chrome";
  await expect.poll(() => application.output).toContain(advice);
  await expect.poll(() => readFileSync(log, "utf8")).toContain(advice);
});

test("a window shows its page also while the only other one closes", async () => {
  const application = await start(createTemporaryFolder());
  await openWindow(application);
  for (let count = 0; count < 5; count++) {
    await application.run((_shell, kept) => kept.window.destroy());
    await openWindow(application);
  }
  expect(await application.run((shell) => shell.windows.all().length)).toBe(1);
});

test("a page that has stopped answering can be loaded again", async () => {
  const userDataPath = createTemporaryFolder();
  const application = await start(userDataPath);
  await openWindow(application);
  const page = await findPage(userDataPath);
  page
    .evaluate(() => {
      for (;;);
    })
    .catch(() => undefined);
  await application.run((_shell, kept) => {
    kept.window.on("loaded", () => kept.events.push("loaded"));
    // The loop begins a moment later.
    setTimeout(() => kept.window.restart(), 1000);
  });
  await expect.poll(() => application.run((_shell, kept) => kept.events)).toContain("loaded");
});

test("a window closes also when its place can't be kept", async () => {
  const userDataPath = createTemporaryFolder();
  mkdirSync(join(userDataPath, "window-bounds.json"));
  const application = await start(userDataPath);
  await application.run(() => void process.on("uncaughtException", () => undefined));
  await openWindow(application);
  await closeAsUser(await findPage(userDataPath));
  await waitForEvents(application, ["ready-to-show", "close", "closed"]);
  expect(await application.run((_shell, kept) => kept.window.isDestroyed())).toBe(true);
});

test("a window tells the paths of chosen files, and stands where it stood", async () => {
  const userDataPath = createTemporaryFolder();
  const application = await start(userDataPath);
  await openWindow(application);
  const page = await findPage(userDataPath);
  const file = join(userDataPath, "a site’s archive.zip");
  writeFileSync(file, "");
  const protocol = await page.context().newCDPSession(page);
  const { result } = await protocol.send("Runtime.evaluate", { expression: "document.querySelector('input')" });
  await protocol.send("DOM.setFileInputFiles", { files: [file], objectId: result.objectId });
  const path = await page.evaluate(() => {
    const chosen = document.querySelector("input")?.files?.[0];
    return chosen && window.desktopShell.getFilePath(chosen);
  });
  expect(path).toBe(file);

  await application.run((_shell, kept) => kept.window.setBounds({ x: 30, y: 40, width: 640 }));
  const placementPath = join(userDataPath, "window-bounds.json");
  const bounds = { main: { x: 30, y: 40, width: 640, height: 500, isMaximized: false } };
  await expect.poll(() => existsSync(placementPath) && JSON.parse(readFileSync(placementPath, "utf8"))).toEqual(bounds);

  // The browser of the killed application is still shutting down when the next one starts.
  await application.kill();
  const next = await start(userDataPath);
  await openWindow(next);
  const nextPage = await findPage(userDataPath);
  expect(await nextPage.evaluate(() => [screenX, screenY, outerWidth, outerHeight])).toEqual([30, 40, 640, 500]);
});

test("the developer tools open with the element that the user wants to inspect", async () => {
  const userDataPath = createTemporaryFolder();
  const application = await start(userDataPath);
  await openWindow(application);
  const page = await findPage(userDataPath);
  const { x, y } = (await page.getByRole("heading").boundingBox())!;
  await application.run((_shell, kept, at) => kept.window.openDevTools(at), { x: x + 5, y: y + 5 });

  const protocol = await page.context().browser()!.newBrowserCDPSession();
  const findTools = async () => {
    const { targetInfos } = await protocol.send("Target.getTargets");
    return targetInfos.find(({ url }) => url.startsWith("devtools:"))?.targetId;
  };
  const targetId = await vi.waitUntil(findTools, { timeout: 20_000 });
  const { sessionId } = await protocol.send("Target.attachToTarget", { targetId });
  const expression = `Promise.all([import("./ui/legacy/legacy.js"), import("./core/sdk/sdk.js")])
    .then(([ui, sdk]) => ui.Context.Context.instance().flavor(sdk.DOMModel.DOMNode)?.nodeName())`;
  const params = { expression, awaitPromise: true, returnByValue: true };
  const answers: string[] = [];
  protocol.on("Target.receivedMessageFromTarget", ({ message }) => answers.push(message));
  const findSelected = async () => {
    const message = JSON.stringify({ id: 1, method: "Runtime.evaluate", params });
    await protocol.send("Target.sendMessageToTarget", { sessionId, message });
    return answers.at(-1);
  };
  await expect.poll(findSelected).toContain('"value":"H1"');
});

test("a window whose browser dies opens again, and when that dies too, the user learns where it is", async () => {
  const userDataPath = createTemporaryFolder();
  const application = await start(userDataPath);
  await openWindow(application);
  const killBrowser = () => {
    const processId = findBrowserProcess(userDataPath)!;
    process.kill(processId, "SIGKILL");
    return processId;
  };
  const killed = killBrowser();
  await (await findPage(userDataPath)).getByRole("heading").waitFor();
  expect(findBrowserProcess(userDataPath)).not.toBe(killed);
  expect(application.output).not.toContain("The browser ended");

  killBrowser();
  const address = await application.nextAddress();
  expect(application.output).toContain("The browser ended with SIGKILL");
  expect((await fetch(address, { redirect: "manual" })).status).toBe(303);

  await application.run((_shell, kept) => kept.window.show());
  await (await findPage(userDataPath)).getByRole("heading").waitFor();
  await application.run((shell) => setTimeout(() => shell.app.quit()) && undefined);
  await expect.poll(() => application.process.exitCode).toBe(0);
  await expect.poll(() => findBrowserProcess(userDataPath)).toBe(null);
});
