import { ConnectDirection } from "../../../shared/constants/connect.ts";
import type { SiteMessage } from "../../../shared/types/SiteMessage.ts";
import { unlessAborted } from "../../../node/unlessAborted.ts";
import type { DesktopShell } from "../../../shell/shell.ts";
import type { SitesFloor } from "../../sites/SitesFloor.ts";

/** Hears when people cancel something, until it ends or changes something. */
export class Cancellation {
  /** Otherwise its site is being deleted, and whoever does that has said what becomes of the files. */
  isFromWindow = false;
  readonly #messages: DesktopShell["messages"];
  readonly #channel: string;
  readonly #controller = new AbortController();

  constructor({ messages }: Pick<DesktopShell, "messages">, channel: string) {
    this.#messages = messages;
    this.#channel = channel;
    messages.on(channel, this.#cancel);
  }

  get signal(): AbortSignal {
    return this.#controller.signal;
  }

  /** For work that changes nothing: after a cancel, nobody waits for it, be the platform as slow as it may. */
  async unlessCancelled<Result>(work: Promise<Result>): Promise<Result> {
    return await unlessAborted(work, this.signal);
  }

  /** To be called before anything changes: from here on, there is no way back. Throws if people have cancelled by now. */
  end(): void {
    this.signal.throwIfAborted();
    this[Symbol.dispose]();
  }

  [Symbol.dispose](): void {
    this.#messages.off(this.#channel, this.#cancel);
  }

  readonly #cancel = (event: object | null): void => {
    this.isFromWindow ||= event !== null;
    this.#controller.abort();
  };
}

/** Of a push or pull. */
export class TransferCancellation extends Cancellation {
  /** With this, a site shows that people can cancel. */
  readonly button: Required<Pick<SiteMessage, "showCancel" | "cancelText" | "onCancelIPCEvent">>;
  #endOffer: (() => void) | undefined;

  constructor({ desktopShell }: Pick<SitesFloor, "desktopShell">, siteId: string, direction: ConnectDirection) {
    const channel =
      direction === ConnectDirection.PULL ? `pullService.cancel.${siteId}` : `ConnectV2.push.${siteId}.cancel`;
    super(desktopShell, channel);
    this.button = { showCancel: true, cancelText: `Cancel ${direction}`, onCancelIPCEvent: channel };
  }

  /** Adds the button to everything that the site shows from now on. */
  offer({ siteProgress }: Pick<SitesFloor, "siteProgress">, siteId: string): void {
    this.#endOffer = siteProgress.offerCancel(siteId, this.button);
  }

  override [Symbol.dispose](): void {
    super[Symbol.dispose]();
    this.#endOffer?.();
  }
}
