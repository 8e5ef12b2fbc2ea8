import { UserData } from "../_helpers/mainProcess.ts";
import { pageContext } from "../_helpers/pageContext.ts";

/**
 * A notice that the user can close for good. Its record exists from the upgrade that brought the notice until the user
 * has closed it. For `useSyncExternalStore`.
 */
export class Notice {
  readonly #record: string;
  /** Null until the notice is due for the first time. */
  #show: boolean | null;
  readonly #listeners = new Set<() => void>();

  constructor(record: string) {
    this.#record = record;
    const show = pageContext.sidebar?.notices[record];
    this.#show = show === undefined ? false : show;
  }

  readonly getShow = () => this.#show;

  readonly subscribe = (listener: () => void) => {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  };

  readonly open = () => {
    this.#set(true);
    UserData.set({ name: this.#record, data: { show: true } }).catch(reportError);
  };

  readonly dismiss = () => {
    if (this.#show === false) return;
    this.#set(false);
    UserData.remove(this.#record).catch(reportError);
  };

  #set(show: boolean | null): void {
    this.#show = show;
    for (const listener of this.#listeners) listener();
  }
}
