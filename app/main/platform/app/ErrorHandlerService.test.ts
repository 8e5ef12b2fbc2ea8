import { expect, test, vi } from "vitest";
import type { Logger } from "../../../shared/logging.ts";
import { Messages } from "../../../shell/main/Messages.ts";
import type { DesktopShell } from "../../../shell/shell.ts";
import { ErrorHandlerService } from "./ErrorHandlerService.ts";

test("a window's failure is shown, and logged with all that came along", () => {
  const messages = new Messages();
  const showErrorBox = vi.fn<DesktopShell["dialogs"]["showErrorBox"]>();
  const error = vi.fn<Logger["error"]>();
  new ErrorHandlerService({
    desktopShell: { messages, dialogs: { showErrorBox } } as unknown as DesktopShell,
    orvelLogger: { child: () => ({ error }) } as unknown as Logger,
  }).listen();

  const dialog = { dialogTitle: "Uh-oh!", dialogMessage: "The page stopped." };
  messages.emit("handleError", { ...dialog, error: "x is undefined", info: "at render" });
  expect(showErrorBox).toHaveBeenCalledWith("Uh-oh!", "The page stopped.");
  expect(error).toHaveBeenCalledWith("Uh-oh!", {
    error: "x is undefined",
    info: { info: "at render" },
    eventId: expect.any(String) as string,
  });
});
