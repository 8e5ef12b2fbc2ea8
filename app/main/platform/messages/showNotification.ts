import { getServiceContainer } from "../serviceContainer/getServiceContainer.ts";
import { Notification } from "./Notification.ts";
import { orvelLogger } from "../../../node/orvelLogger.ts";

interface Options {
  title: string;
  body: string;
  silent?: boolean;
  /** A web address that opens when the user clicks the notification. */
  click?: string;
}

const logger = orvelLogger.child({ thread: "main", class: "showNotification" });

export function showNotification({ click, ...options }: Options): void {
  const notification = new Notification(options);
  if (click) {
    notification.on("click", () => {
      const { desktop } = getServiceContainer().services.desktopShell;
      desktop.openExternal(click).catch((error: unknown) => logger.warn("Could not open a notification.", { error }));
    });
  }
  notification.show();
}
