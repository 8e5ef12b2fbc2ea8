import { expect, test, vi } from "vitest";
import type { DesktopShell } from "../../shell/shell.ts";
import { tellDamagedRecords } from "./tellDamagedRecords.ts";

test("people are told of damaged settings, but not of records that hold nothing of theirs", () => {
  const showErrorBox = vi.fn<DesktopShell["dialogs"]["showErrorBox"]>();
  const shell = { dialogs: { showErrorBox } } as unknown as DesktopShell;
  const connection = "/settings/cli-connection-info.json.damaged-1";
  tellDamagedRecords(shell, [connection]);
  expect(showErrorBox).not.toHaveBeenCalled();

  tellDamagedRecords(shell, [connection, "/settings/enabled-addons.json.damaged-2"]);
  expect(showErrorBox.mock.calls).toEqual([
    ["Some settings could not be read", expect.stringMatching(/as:\n\nenabled-addons\.json\.damaged-2$/)],
  ]);
});
