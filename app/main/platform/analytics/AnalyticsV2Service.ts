import { setTimeout as delay } from "node:timers/promises";
import type { IpcEvents } from "../../../shared/ipc/messages.ts";
import type { Services } from "../serviceContainer/Services.ts";
import { analyticsClient, analyticsOutlet, analyticsV2 } from "./analyticsV2.ts";

const longestGoodbyeMs = 500;

/** Takes the usage events of windows, and of the add-ons in them. */
export class AnalyticsV2Service {
  readonly #messages: Services["desktopShell"]["messages"];

  constructor({ desktopShell }: Pick<Services, "desktopShell">) {
    this.#messages = desktopShell.messages;
  }

  listen(): void {
    this.#messages.on("analyticsV2:identify", (_event, ...[identity]: IpcEvents["analyticsV2:identify"]) =>
      analyticsV2.identifyUser(identity),
    );
    this.#messages.on("analyticsV2:track", (_event, ...[event, properties]: IpcEvents["analyticsV2:track"]) =>
      analyticsV2.trackEvent(event, properties),
    );
    this.#messages.on("analyticsV2:deliver", (_event, ...[event, properties]: IpcEvents["analyticsV2:deliver"]) =>
      analyticsOutlet.track(event, properties),
    );
  }

  /** The last events get a moment to leave; quitting waits no longer for them. */
  async onDestroy(): Promise<void> {
    await Promise.race([analyticsClient.end(), delay(longestGoodbyeMs, undefined, { ref: false })]);
  }
}
