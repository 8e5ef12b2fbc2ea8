import { existsSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { PageOpener } from "../testing/openPages.ts";
import { startApplication, type TestApplication } from "../testing/startApplication.ts";
import { createTemporaryFolder } from "../testing/temporaryFolder.ts";

let pages: PageOpener;
beforeAll(async () => {
  pages = await PageOpener.create();
});
afterAll(() => pages.close());

const start = (env: Record<string, string> = {}) =>
  startApplication({ pagesPath: pages.pagesPath, env: { ORVEL_WINDOWS: "address", ...env } });

const openWindow = (application: TestApplication) =>
  application.run((shell, kept) => {
    kept.window = shell.windows.open({ page: "app", title: "Test", width: 800, height: 600, backgroundColor: "white" });
  });

test("prepared answers stand for a person, and each act is written down", async () => {
  const folder = createTemporaryFolder();
  const [log, answers] = [join(folder, "log"), join(folder, "answers")];
  const application = await start({ ORVEL_SHELL_LOG: log, ORVEL_SHELL_ANSWERS: answers });
  writeFileSync(
    answers,
    JSON.stringify([
      { act: "messageBox", match: "delete", answer: { response: 1 } },
      { act: "messageBox", answer: { response: 0, checkboxChecked: true } },
      { act: "openDialog", answer: { filePaths: ["/a.zip"] } },
      { act: "saveDialog", answer: { canceled: true } },
      { act: "errorBox", answer: null },
      { act: "openExternal", answer: null },
    ]),
  );
  const answered = await application.run(async ({ dialogs, desktop }) => {
    const ask = (message: string) => dialogs.showMessageBox(null, { title: "", message, buttons: ["No", "Yes"] });
    dialogs.showErrorBox("Title", "Content");
    await desktop.openExternal("https://example.com/");
    return [
      await ask("Really delete?"),
      await ask("Go on?"),
      await dialogs.showOpenDialog(null, {}),
      await dialogs.showSaveDialog(null, {}),
      await desktop.openExternal("file:///etc/passwd").catch((error: Error) => error.message),
    ];
  });
  expect(answered).toEqual([
    { response: 1, checkboxChecked: false },
    { response: 0, checkboxChecked: true },
    { canceled: false, filePaths: ["/a.zip"] },
    { canceled: true },
    "Only web addresses are opened, not file:",
  ]);
  const acts = readFileSync(log, "utf8")
    .trim()
    .split("\n")
    .map((line) => JSON.parse(line) as { act: string });
  expect(acts.map(({ act }) => act)).toEqual([
    "errorBox",
    "openExternal",
    "messageBox",
    "messageBox",
    "openDialog",
    "saveDialog",
  ]);
  expect(acts[0]).toEqual({ act: "errorBox", args: ["Title", "Content"] });
});

test("dialogs come one after the other, outlive their page, and are cancelled with their window", async () => {
  const application = await start();
  await openWindow(application);
  const page = await pages.openNext(application);
  await application.run(({ dialogs }, kept) => {
    kept.answers = [];
    for (const message of ["First?", "Second?", "Third?"]) {
      void dialogs
        .showMessageBox(kept.window, { title: "Test", message, buttons: ["Yes", "No"] })
        .then((answer) => kept.answers.push(answer.response));
    }
  });
  await page.getByText("First?").waitFor();
  expect(await page.getByText("Second?").count()).toBe(0);
  await page.getByRole("button", { name: "Yes" }).click();
  await page.getByText("Second?").waitFor();
  await page.reload();
  await page.getByText("Second?").waitFor();
  await application.run((_shell, kept) => kept.window.close());
  // Closing the window must not count as a yes.
  expect(await application.run((_shell, kept) => kept.answers)).toEqual([0, 1, 1]);
});

test("folders are listed for a page only while it shows a file dialog", async () => {
  const application = await start();
  await openWindow(application);
  const page = await pages.openNext(application);
  const folder = createTemporaryFolder();
  mkdirSync(join(folder, "inner"));
  writeFileSync(join(folder, "site.zip"), "");

  const list = () =>
    page.evaluate(async (path) => {
      const socket = window.sockets.at(-1)!;
      if (socket.readyState === WebSocket.CONNECTING) await new Promise((resolve) => (socket.onopen = resolve));
      socket.send(JSON.stringify({ type: "call", id: 1e6, name: "listFolder", args: [path] }));
      return await new Promise<string>((resolve) => {
        socket.addEventListener("message", ({ data }) => String(data).includes("1000000") && resolve(String(data)));
      });
    }, folder);
  expect(await list()).toContain("No file dialog is open.");

  const chosen = page.evaluate((defaultPath) => window.desktopShell.showOpenDialog({ defaultPath }), folder);
  await page.getByText("site.zip").dblclick();
  expect(await chosen).toEqual({ canceled: false, filePaths: [join(folder, "site.zip")] });
  expect(await list()).toContain("No file dialog is open.");
});

test("without a window a dialog opens one of its own, which is none of the application's", async () => {
  const application = await start();
  await application.run((shell, kept) => {
    kept.ended = false;
    shell.app.on("all-windows-closed", () => (kept.ended = true));
    kept.answer = shell.dialogs.showMessageBox(null, { title: "Test", message: "Alone?", buttons: ["Yes", "No"] });
  });
  const page = await pages.openNext(application);
  await page.getByRole("button", { name: "Yes" }).click();
  expect(await application.run((_shell, kept) => kept.answer)).toMatchObject({ response: 0 });
  const state = await application.run((shell, kept) => [shell.windows.all().length, kept.ended]);
  expect(state).toEqual([0, false]);
});

test("a production build takes no orders from tests, and tells where its window is when there is no display", async () => {
  const log = join(createTemporaryFolder(), "log");
  const env = { ORVEL_SHELL_LOG: log, ORVEL_WINDOWS: "address", DISPLAY: "", WAYLAND_DISPLAY: "" };
  const application = await startApplication({ pagesPath: pages.pagesPath, production: true, env });
  await application.run(({ dialogs }) => dialogs.showErrorBox("Title", "It failed."));
  const page = await pages.openNext(application);
  await page.getByText("It failed.").waitFor();
  expect(application.output).toContain("Orvel Test can't show its window here (There is no display.)");
  expect(existsSync(log)).toBe(false);
});
