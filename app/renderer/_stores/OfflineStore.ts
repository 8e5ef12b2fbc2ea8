import { action, makeObservable, observable } from "mobx";

/** Tracks whether this computer has a network connection. */
export class OfflineStore {
  offline = !navigator.onLine;

  constructor() {
    makeObservable(this, { offline: observable });
    const follow = (event: "online" | "offline") =>
      window.addEventListener(
        event,
        action(() => {
          this.offline = event === "offline";
        }),
      );
    follow("online");
    follow("offline");
  }
}
