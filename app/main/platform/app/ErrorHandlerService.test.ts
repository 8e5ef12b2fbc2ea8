import { beforeEach, expect, test, vi } from "vitest";
import type { Logger } from "../../../shared/logging.ts";
import { Messages } from "../../../shell/main/Messages.ts";
import type { DesktopShell } from "../../../shell/shell.ts";
import { DownloadError } from "../downloads/DownloadError.ts";
import { ErrorHandlerService } from "./ErrorHandlerService.ts";

const messages = new Messages();
const showErrorBox = vi.fn<DesktopShell["dialogs"]["showErrorBox"]>();
const logger = { error: vi.fn<Logger["error"]>(), warn: vi.fn<Logger["warn"]>() };
const errorHandler = new ErrorHandlerService({
  desktopShell: { messages, dialogs: { showErrorBox } } as unknown as DesktopShell,
  orvelLogger: { child: () => logger } as unknown as Logger,
});
errorHandler.listen();

beforeEach(() => {
  vi.clearAllMocks();
  globalThis.quitFlags = { willQuitApp: false };
});

test("a window's failure is shown, and logged with all that came along", () => {
  const dialog = { dialogTitle: "Uh-oh!", dialogMessage: "The page stopped." };
  messages.emit("handleError", { ...dialog, error: "x is undefined", info: "at render" });
  expect(showErrorBox).toHaveBeenCalledWith("Uh-oh!", "The page stopped.");
  expect(logger.error).toHaveBeenCalledWith("Uh-oh!", {
    error: "x is undefined",
    info: { info: "at render" },
    eventId: expect.any(String) as string,
  });
});

test("a failure that passes several services is told once, in the words of the first", () => {
  const error = new Error("The disk is full.");
  errorHandler.tell({ title: "Unable to start site.", error });
  errorHandler.tell({ title: "Unable to clone site.", error });
  errorHandler.tell({ title: "Unable to copy.", error: new Error("No copy.", { cause: error }) });
  expect(showErrorBox.mock.calls).toEqual([["Unable to start site.", "The disk is full."]]);
  expect(logger.warn).toHaveBeenCalledTimes(2);
});

test("a full disk is named, whoever has put the text together", () => {
  const text = "MariaDB does not run.\n\nInnoDB: preallocating 12582912 bytes for file ./ibtmp1 failed with error 28";
  errorHandler.tell({ title: "Unable to provision site.", text, error: new Error("No site.") });
  expect(showErrorBox).toHaveBeenCalledWith("Unable to provision site.", `The disk is full.\n\n${text}`);
});

test.each([
  ["a download that they have cancelled", new DownloadError("download canceled"), false],
  ["what the end of the application cuts short", new Error("The database has gone."), true],
])("nobody is told of %s", (_what, error, willQuitApp) => {
  globalThis.quitFlags = { willQuitApp };
  errorHandler.tell({ title: "Unable to start site.", error });
  expect(showErrorBox).not.toHaveBeenCalled();
  expect(logger.warn).toHaveBeenCalledWith("Unable to start site.", { error, info: undefined });
});
