import type { FileDialogOptions } from "../../../shell/shell.ts";
import type { PlatformFloor } from "../PlatformFloor.ts";

/** Shows the system's open dialog for a window that asks for it. */
export class UserEvent {
  readonly #desktopShell: PlatformFloor["desktopShell"];

  constructor({ desktopShell }: Pick<PlatformFloor, "desktopShell">) {
    this.#desktopShell = desktopShell;
  }

  listen(): void {
    const { messages, dialogs } = this.#desktopShell;
    messages.handle("userEvent:showOpenDialog", (_event, options: FileDialogOptions) =>
      dialogs.showOpenDialog(null, options),
    );
  }
}
