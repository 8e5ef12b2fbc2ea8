import { setTimeout as delay } from "node:timers/promises";
import { AnalyticsV2API } from "../../../shared/analytics/AnalyticsV2API.ts";
import type { IpcEvents } from "../../../shared/ipc/messages.ts";
import type { PlatformFloor } from "../PlatformFloor.ts";
import { analyticsClient, analyticsOutlet } from "./analyticsV2.ts";

const longestGoodbyeMs = 500;

/** Records usage events, including those from windows and their add-ons. */
export class AnalyticsV2Service extends AnalyticsV2API {
  readonly #messages: PlatformFloor["desktopShell"]["messages"];

  constructor({ desktopShell }: Pick<PlatformFloor, "desktopShell">) {
    super(analyticsOutlet);
    this.#messages = desktopShell.messages;
  }

  listen(): void {
    this.#messages.on("analyticsV2:identify", (_event, ...[identity]: IpcEvents["analyticsV2:identify"]) =>
      this.identifyUser(identity),
    );
    this.#messages.on("analyticsV2:track", (_event, ...[event, properties]: IpcEvents["analyticsV2:track"]) =>
      this.trackEvent(event, properties),
    );
    this.#messages.on("analyticsV2:deliver", (_event, ...[event, properties]: IpcEvents["analyticsV2:deliver"]) =>
      analyticsOutlet.track(event, properties),
    );
  }

  /** Gives the last events a moment to be sent, but doesn't hold up quitting any longer. */
  async onDestroy(): Promise<void> {
    await Promise.race([analyticsClient.end(), delay(longestGoodbyeMs, undefined, { ref: false })]);
  }
}
