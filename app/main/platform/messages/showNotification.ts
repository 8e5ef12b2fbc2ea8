import { getServiceContainer } from "../serviceContainer/getServiceContainer.ts";
import { Notification } from "./Notification.ts";

interface Options {
  title: string;
  body: string;
  silent?: boolean;
  /** A web address that opens when the user clicks the notification. */
  click?: string;
}

export function showNotification({ click, ...options }: Options): void {
  const notification = new Notification(options);
  if (click) {
    notification.on("click", () => void getServiceContainer().services.browserManager.openInBrowser(click));
  }
  notification.show();
}
