/*
 * Wraps the shell's notification class and passes each call on to it.
 */
import type { DesktopShell } from "../../../shell/shell.ts";
import { getServiceContainer } from "../serviceContainer/getServiceContainer.ts";

type ShellNotification = DesktopShell["Notification"];

/** A system notification. Also works in modules that don't receive `desktopShell`. */
export class Notification {
  readonly #notification: InstanceType<ShellNotification>;

  constructor(...options: ConstructorParameters<ShellNotification>) {
    // The shell is looked up here and not on import, so the module may load before the container
    // exists.
    this.#notification = new (getServiceContainer().services.desktopShell.Notification)(...options);
  }

  show(): void {
    this.#notification.show();
  }

  on(event: "click", listener: () => void): void {
    this.#notification.on(event, listener);
  }
}
