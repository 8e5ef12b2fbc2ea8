import type { NewSiteInfo } from "../../../shared/types/AddSiteRequest.ts";
import type { ImportSiteSettings } from "../../../shared/types/ImportSiteSettings.ts";
import { ForeignCodeNote } from "../../_page/ForeignCodeNote.tsx";
import { useSiteInfoCheck } from "../../_validation/useSiteInfoCheck.ts";
import { NewSiteSite } from "../NewSiteSite.tsx";

interface ImportSiteSiteProps {
  siteSettings: ImportSiteSettings;
  updateSiteSettings: (changes: Partial<NewSiteInfo>) => unknown;
  /** Called only if the site can be created there. */
  onContinue: () => void;
  onGoBack: () => void;
}

/** First step of an import: the name, the domain and the folder of the new site. */
export function ImportSiteSite({ onContinue, ...step }: ImportSiteSiteProps) {
  const { zip, siteName, siteDomain, sitePath } = step.siteSettings;
  const check = useSiteInfoCheck();
  return (
    <NewSiteSite
      {...step}
      heading="Import site from archive"
      sourceType="Archive Source"
      sourceName={zip}
      navigation={<ForeignCodeNote of="an archive" />}
      onContinue={() => check({ name: siteName, domain: siteDomain, path: sitePath }, onContinue)}
    />
  );
}
