import "../globals.ts";
import { getLogger } from "../logging.ts";
import { processContext } from "../processContext.ts";

export type AnalyticsProperties = Record<string, unknown>;

/** Where recorded events go from this process. Whether they leave the machine is decided in the main process. */
export interface AnalyticsOutlet {
  track(event: string, properties: AnalyticsProperties): void;
  identify(traits: AnalyticsProperties): void;
}

/** Records how the application is used. Errors in recording never reach the caller. */
export class AnalyticsV2API {
  readonly #logger = getLogger({ class: "AnalyticsV2API" });
  readonly #outlet: AnalyticsOutlet;

  constructor(outlet: AnalyticsOutlet) {
    this.#outlet = outlet;
  }

  trackEvent(event: string, properties?: AnalyticsProperties): void {
    this.trackEventWithStatus(event, properties)();
  }

  /**
   * For long operations. Returns a function that records one stage per call: "start", then "success" or "failure". All
   * stages get the properties as they are now.
   */
  trackEventWithStatus(event: string, properties?: AnalyticsProperties): (status?: string) => void {
    const { orvelVersion, userInfo: { email, tarnwellEmail, velEmail } = {} } = processContext;
    const allProperties = {
      orvelVersion,
      sessionId: globalThis.sessionId,
      ...properties,
      ...(email && { email }),
      ...(tarnwellEmail && { tarnwellEmail }),
      ...(velEmail && { velEmail }),
    };
    return (status) => {
      const name = [toEventName(event), status].filter(Boolean).join("_");
      this.#handOver(() => this.#outlet.track(name, allProperties));
    };
  }

  /** Tells usage analytics about the user and the machine. */
  identifyUser({ traits }: { traits: AnalyticsProperties }): void {
    this.#handOver(() => this.#outlet.identify(traits));
  }

  #handOver(record: () => void): void {
    try {
      record();
    } catch (error) {
      this.#logger.debug("A usage event was not recorded.", { error });
    }
  }
}

/** `siteStart` becomes `v2_site_start`. */
function toEventName(name: string): string {
  if (name.startsWith("v2")) return name;
  const words = name.match(/\p{Lu}+(?!\p{Ll})|\p{Lu}?\p{Ll}+|\p{Nd}+/gu) ?? [];
  return ["v2", ...words].join("_").toLowerCase();
}
