import type { AnalyticsLocation } from "../../shared/analytics/analyticsLocation.ts";
import type { TrackedElement } from "../../shared/analytics/trackElements.ts";
import { sendIPCEvent } from "../../shared/ipc/sendIPCEvent.ts";
import type { SiteJSON } from "../../shared/types/SiteJSON.ts";
import { analyticsV2 } from "../_helpers/analyticsV2.ts";
import { findDomainChangeProblem } from "../_validation/findDomainChangeProblem.ts";
import { prompt } from "./prompt.tsx";

interface NewDomainOptions {
  /** The current domain, unless another one is suggested. */
  placeholder?: string;
  buttonTextTrackKey: TrackedElement;
  /** Where the user has asked for it. Without it, the change isn't recorded. */
  location?: AnalyticsLocation;
}

/** Lets the user move a site to a domain that no other site has. The main process tells them if that fails. */
export async function askForNewDomain(
  { id, name, domain }: Pick<SiteJSON, "id" | "name" | "domain">,
  { placeholder = domain, buttonTextTrackKey, location }: NewDomainOptions,
): Promise<void> {
  const newDomain = await prompt({
    title: "Change site domain",
    message: (
      <>
        Please enter a new domain for <b>{name}</b> ({domain})
      </>
    ),
    placeholder,
    findProblem: (entered) => findDomainChangeProblem(id, entered),
    buttonText: "Change domain",
    buttonTextTrackKey,
  });
  const track = location && analyticsV2.trackEventWithStatus("v2_site_change_domain", { location });
  track?.("start");
  try {
    sendIPCEvent("changeSiteDomain", { id }, { old: domain, new: newDomain });
    track?.("success");
  } catch (error) {
    track?.("failure");
    throw error;
  }
}
