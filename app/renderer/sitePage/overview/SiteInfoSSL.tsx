import { observer } from "mobx-react-lite";
import { useEffect, useState } from "react";
import { getElTrackAttrs } from "../../../shared/analytics/trackElements.ts";
import type { Site } from "../../../shared/models/Site.ts";
import { trustCertificate } from "../../_actions/trustCertificate.ts";
import { TextButton } from "../../_components/buttons/TextButton.tsx";
import { CheckIcon } from "../../_components/icons/icons.tsx";
import { ipcAsync } from "../../_helpers/ipcAsync.ts";
import { onIPCEvent } from "../../_helpers/onIPCEvent.ts";
import { AddonContent } from "../../_page/AddonContent.tsx";
import { useRootStores } from "../../_stores/useRootStores.ts";
import { useAnswer } from "../../_hooks/useAnswer.ts";
import { InfoTooltip } from "./InfoTooltip.tsx";

/** The site's certificate, and whether this computer trusts it. */
export const SiteInfoSSL = observer(function SiteInfoSSL({ site }: { site: Site }) {
  const { isLocalhost } = useRootStores().$root.$router;
  return (
    <>
      {isLocalhost ? (
        <p>
          <strong>Note!</strong> HTTPS is not available when using the localhost Routing Mode
        </p>
      ) : (
        <Certificate site={site} />
      )}
      <AddonContent hook="SiteInfoSSL_TableList" args={[site]} />
      <AddonContent hook="SiteInfoSSL" args={[site]} />
    </>
  );
});

function Certificate({ site: { id, domain } }: { site: Site }) {
  const { value: isTrusted, askAgain } = useAnswer(`${id} ${domain}`, () => ipcAsync("siteCertTrustStatus", { id }));
  useEffect(() => onIPCEvent("siteCertTrusted", askAgain), [askAgain]);
  const [isTrusting, setIsTrusting] = useState(false);
  const trust = () => {
    setIsTrusting(true);
    trustCertificate(id)
      .catch(reportError)
      .finally(() => setIsTrusting(false));
  };
  return (
    <>
      <span>{domain}.crt</span>
      {isTrusted ? (
        <TextButton disabled leftIcon={<CheckIcon />}>
          Trusted
        </TextButton>
      ) : (
        <TextButton {...getElTrackAttrs("SiteTrustCert")} busy={isTrusting} onClick={trust}>
          Trust
        </TextButton>
      )}
      <InfoTooltip>Trust this certificate to bypass your browser’s secure connection warning.</InfoTooltip>
    </>
  );
}
