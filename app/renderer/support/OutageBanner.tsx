/*
 * Shows a warning banner from a feed that the main process reads. The feed's content is unchecked,
 * so each member is tested or converted right before use. A failed read is logged and leaves the
 * page without a banner.
 */
import { useState } from "react";
import { getLogger } from "../../shared/logging.ts";
import { isWebAddress } from "../../shared/helpers/isWebAddress.ts";
import { readText } from "../../shared/helpers/readText.ts";
import { Banner } from "../_components/feedback/Banner.tsx";
import { ipcAsync } from "../_helpers/ipcAsync.ts";
import { useAnswer } from "../_hooks/useAnswer.ts";

/** The members should be texts, but nothing guarantees that. */
interface SupportBanner {
  /** The banner is shown only for the text "true". */
  enableBanner?: unknown;
  headline?: unknown;
  description?: unknown;
  moreDetailsURL?: unknown;
}

async function readBanner(): Promise<SupportBanner | null> {
  try {
    // The cast checks nothing at run time, which is why the members are typed as unknown.
    return (await ipcAsync("supportPage:readFeed", "banner")) as SupportBanner | null;
  } catch (error) {
    getLogger({ class: "OutageBanner" }).warn("The news about outages could not be read.", { error });
    // With null instead of a rejection, a failure looks to the component just like a missing
    // banner.
    return null;
  }
}

/** Tells about trouble with the services that Orvel uses. */
export function OutageBanner() {
  const { value: banner } = useAnswer("banner", readBanner);
  // Lives only as long as the component, so a dismissed banner can return after the component is
  // mounted anew.
  const [isDismissed, setIsDismissed] = useState(false);
  // The comparison is strict: a boolean true in the feed doesn't show the banner.
  if (banner?.enableBanner !== "true" || isDismissed) return null;

  const { moreDetailsURL } = banner;
  const headline = readText(banner.headline);
  // Only a value that passes as a web address is handed to the browser. Otherwise the banner gets
  // no handler for its button.
  const openDetails = isWebAddress(moreDetailsURL)
    ? () => void ipcAsync("browserService:launch", moreDetailsURL).catch(reportError)
    : undefined;
  return (
    <Banner
      variant="warning"
      buttonText="More details"
      buttonOnClick={openDetails}
      onDismiss={() => setIsDismissed(true)}
    >
      {headline && <strong>{headline} </strong>}
      {readText(banner.description)}
    </Banner>
  );
}
