import { observer } from "mobx-react-lite";
import type { RouteComponentProps } from "react-router-dom";
import { getElTrackAttrs } from "../../shared/analytics/trackElements.ts";
import { PrimaryButton } from "../_components/buttons/PrimaryButton.tsx";
import { TextButton } from "../_components/buttons/TextButton.tsx";
import { BasicInput } from "../_components/inputs/BasicInput.tsx";
import { useRootStores } from "../_stores/useRootStores.ts";
import { useSiteInfoCheck } from "../_validation/useSiteInfoCheck.ts";
import { CreateStep } from "./CreateStep.tsx";
import { SitePlaceFields } from "./SitePlaceFields.tsx";

/** First step of a new site: its name, from which its domain and folder follow. */
export const NewSiteDetails = observer(function NewSiteDetails({ history }: RouteComponentProps) {
  const { $createSite } = useRootStores().$root;
  const { siteName, siteDomain, sitePath } = $createSite.siteSettings;
  const check = useSiteInfoCheck();
  const submit = () =>
    check({ name: siteName, domain: siteDomain, path: sitePath }, () =>
      history.push("/main/create-site/new-site/environment"),
    );

  return (
    <CreateStep
      title="What’s your site’s name?"
      onSubmit={submit}
      actions={
        <>
          <PrimaryButton
            {...getElTrackAttrs("NewSiteContinue2")}
            type="submit"
            size="large"
            disabled={!siteName || !siteDomain || !sitePath}
          >
            Continue
          </PrimaryButton>
          <TextButton size="large" onClick={() => history.push("/main/create-site")}>
            Go back
          </TextButton>
        </>
      }
    >
      <BasicInput
        {...getElTrackAttrs("NewSiteName")}
        label="Site Name"
        hideLabel
        size="big"
        autofocus
        value={siteName}
        onChange={(event) => $createSite.updateSiteName(event.target.value)}
      />
      <SitePlaceFields siteDomain={siteDomain} sitePath={sitePath} onChange={$createSite.updateSiteSettings} />
    </CreateStep>
  );
});
