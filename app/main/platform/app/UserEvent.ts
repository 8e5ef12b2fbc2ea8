import type { FileDialogOptions } from "../../../shell/shell.ts";
import type { Services } from "../serviceContainer/Services.ts";

/** Shows the system's open dialog for a window that asks for it. */
export class UserEvent {
  readonly #desktopShell: Services["desktopShell"];

  constructor({ desktopShell }: Pick<Services, "desktopShell">) {
    this.#desktopShell = desktopShell;
  }

  listen(): void {
    const { messages, dialogs } = this.#desktopShell;
    messages.handle("userEvent:showOpenDialog", (_event, options: FileDialogOptions) =>
      dialogs.showOpenDialog(null, options),
    );
  }
}
