import { EventEmitter, once } from "node:events";
import { chmodSync, existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { createServer, type RequestListener } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { delimiter, join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { orvelLogger } from "../../../node/orvelLogger.ts";
import { processContext } from "../../../shared/processContext.ts";
import { Messages } from "../../../shell/main/Messages.ts";
import type { ShellWindow } from "../../../shell/shell.ts";
import { ErrorHandlerService } from "../../platform/app/ErrorHandlerService.ts";
import { HttpGateway } from "../../platform/http/HttpGateway.ts";
import type { Services } from "../../start/Services.ts";
import { Updater } from "./Updater.ts";

const installer = '#!/bin/sh\necho "$@" >"$0.ran"\n';
let folder: string;
let answer: RequestListener;
let messages: Messages;
let steps: unknown[];
let updater: Updater;
let window: EventEmitter & { close: ShellWindow["close"] };
const server = createServer((request, response) => answer(request, response));
const showErrorBox = vi.fn<(title: string, content: string) => void>();
const showMessageBox = vi.fn<() => Promise<{ response: number }>>();
const quit = vi.fn<() => void>();
const isClosed = vi.fn<() => void>();

beforeEach(async () => {
  vi.clearAllMocks();
  folder = mkdtempSync(join(tmpdir(), "orvel-updater-"));
  mkdirSync(join(folder, "bin"));
  processContext.shellPaths = { appPath: folder, resourcesPath: folder, userDataPath: folder };
  vi.stubEnv("PATH", join(folder, "bin") + delimiter + process.env.PATH);
  signBy("maker");
  globalThis.quitFlags = { willQuitApp: false };
  globalThis.ThemeCop = { currentTheme: {} } as never;
  await once(server.listen(0, "127.0.0.1"), "listening");

  steps = [];
  messages = new Messages();
  window = Object.assign(new EventEmitter(), {
    send: (channel: string, step: unknown) => channel === "update-progress" && steps.push(step),
    close: () => {
      let mayClose = true;
      window.emit("close", { preventDefault: () => (mayClose = false) });
      if (mayClose) isClosed();
    },
  });
  const services = {
    addIpcAsyncListener: () => {},
    analyticsV2: { trackEvent: () => {} },
    desktopShell: {
      app: { quit, executablePath: "orvel.exe" },
      dialogs: { showErrorBox, showMessageBox },
      messages,
      Notification: class {
        show() {}
      },
      windows: { open: () => window },
    },
    httpGateway: new HttpGateway({}),
    orvelLogger,
  } as unknown as Services;
  Object.assign(services, { errorHandler: new ErrorHandlerService(services) });
  updater = new Updater(services, "win32");
  updater.listen();
  updater.showPrompt();
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/files/orvel-10.3.0.exe?key=1`;
  updater.latestRelease = { version: "10.3.0", url, changelogUrl: "" };
});
afterEach(() => {
  server.close().closeAllConnections();
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true });
  globalThis.ThemeCop = undefined;
});

/** Stands in for the system's check of signatures. */
function signBy(signer: "maker" | "stranger"): void {
  const script = `#!/bin/sh\n[ "$ORVEL_PROGRAM" = orvel.exe ] && [ -f "$ORVEL_INSTALLER" ] && exit ${signer === "maker" ? 0 : 1}\n`;
  writeFileSync(join(folder, "bin", "powershell"), script, { mode: 0o755 });
}

const waitFor = (check: () => void) => vi.waitFor(check, 20_000);
const downloadFolder = () => join(folder, "orvel-auto-updater");

test("an update is downloaded, checked and started, and the application quits", async () => {
  answer = (_request, response) => response.end(installer);
  messages.emit("start-update");
  await waitFor(() => expect(steps.at(-1)).toBe("ready-to-relaunch"));
  const size = { transferred: installer.length, total: installer.length };
  expect(steps.slice(-3)).toEqual([expect.objectContaining({ size, percent: 1 }), "processing", "ready-to-relaunch"]);

  // Windows needs no permission to run a program.
  const file = join(downloadFolder(), "orvel-10.3.0.exe");
  chmodSync(file, 0o755);
  messages.emit("update-quit-and-install");
  await waitFor(() => expect(quit).toHaveBeenCalled());
  await waitFor(() => expect(readFileSync(`${file}.ran`, "utf8")).toBe("--updated\n"));
  expect(globalThis.quitFlags.willQuitApp).toBe(true);
});

test.each<[string, RequestListener, string]>([
  ["an error page", (_request, response) => response.writeHead(404).end(installer), "status 404"],
  [
    "a file that is cut off",
    (_request, response) => {
      response.writeHead(200, { "content-length": 1000 }).write("half");
      setTimeout(() => response.destroy(), 50);
    },
    "before the whole file had come",
  ],
])("%s is no update", async (_what, answerWith, message) => {
  answer = answerWith;
  messages.emit("start-update");
  await waitFor(() => expect(showErrorBox).toHaveBeenCalledWith("Error!", expect.stringContaining(message)));
  expect(steps).not.toContain("ready-to-relaunch");
  expect(steps.at(-1)).toBe("failed");
  expect(existsSync(downloadFolder())).toBe(false);
  await waitFor(() => {
    window.close();
    expect(isClosed).toHaveBeenCalled();
  });
  expect(showMessageBox).not.toHaveBeenCalled();
});

test("an installer of somebody else never starts, even if it was exchanged after the download", async () => {
  answer = (_request, response) => response.end(installer);
  signBy("stranger");
  messages.emit("start-update");
  await waitFor(() => expect(showErrorBox).toHaveBeenCalledWith("Error!", expect.stringContaining("isn’t signed")));
  expect(steps).not.toContain("ready-to-relaunch");

  signBy("maker");
  messages.emit("start-update");
  await waitFor(() => expect(steps.at(-1)).toBe("ready-to-relaunch"));
  signBy("stranger");
  messages.emit("update-quit-and-install");
  await waitFor(() => expect(showErrorBox).toHaveBeenCalledTimes(2));
  expect(quit).not.toHaveBeenCalled();
});

test("the end of the application deletes nothing in the temporary folder, where others can prepare it", async () => {
  vi.stubEnv("TMPDIR", join(folder, "shared"));
  const prepared = join(folder, "shared", "orvel-auto-updater");
  mkdirSync(prepared, { recursive: true });
  await updater.onDestroy();
  expect(existsSync(prepared)).toBe(true);
});

test("a download is only cancelled by a user who is sure, and then without an error", async () => {
  answer = (_request, response) => response.writeHead(200, { "content-length": 1000 }).write("half");
  messages.emit("start-update");
  await expect.poll(() => existsSync(downloadFolder())).toBe(true);
  showMessageBox.mockResolvedValueOnce({ response: 0 });
  window.close();
  await waitFor(() => expect(showMessageBox).toHaveBeenCalledTimes(1));
  expect(isClosed).not.toHaveBeenCalled();

  showMessageBox.mockResolvedValueOnce({ response: 1 });
  window.close();
  await waitFor(() => expect(isClosed).toHaveBeenCalled());
  await waitFor(() => expect(existsSync(downloadFolder())).toBe(false));
  expect(showErrorBox).not.toHaveBeenCalled();
  expect(showMessageBox).toHaveBeenCalledTimes(2);
});
