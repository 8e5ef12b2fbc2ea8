import type { CreateSiteStepProps } from "../_stores/createSite/createSiteDefinitions.tsx";
import { NewSiteEnvironment } from "./NewSiteEnvironment.tsx";

/** Second step of a new site. */
export function NewSiteEnvironmentDetails({ history, siteSettings, updateSiteSettings }: CreateSiteStepProps) {
  return (
    <NewSiteEnvironment
      siteSettings={siteSettings}
      updateSiteSettings={updateSiteSettings}
      onContinue={() => history.push("/main/create-site/new-site/wordpress")}
      onGoBack={() => history.push("/main/create-site/new-site")}
    />
  );
}
