import { observer } from "mobx-react-lite";
import { HooksRenderer } from "../../../shared/hooks/HooksRenderer.ts";
import { joinPaths } from "../../../shared/helpers/joinPaths.ts";
import { sendIPCEvent } from "../../../shared/ipc/sendIPCEvent.ts";
import type { NewSiteInfo } from "../../../shared/types/AddSiteRequest.ts";
import { ipcAsync, IpcAsyncError } from "../../_helpers/ipcAsync.ts";
import { pageContext } from "../../_helpers/pageContext.ts";
import type { CreateSiteStepProps } from "../../_stores/createSite/createSiteDefinitions.tsx";
import { useRootStores } from "../../_stores/useRootStores.ts";
import { useSiteInfoCheck } from "../../_validation/useSiteInfoCheck.ts";
import { useGetBlueprints } from "../../_blueprints/useGetBlueprints.tsx";
import { NewSiteSite } from "../NewSiteSite.tsx";

/** Second step of a site from a Blueprint: its name, domain and folder. */
export const FromBlueprintSiteDetails = observer(function FromBlueprintSiteDetails(props: CreateSiteStepProps) {
  const { history, siteSettings, updateSiteSettings } = props;
  const { $createSite } = useRootStores().$root;
  const { siteName, siteDomain, sitePath, blueprint } = siteSettings;
  const { containsBlueprint, isLoadingBlueprints } = useGetBlueprints({ checkForBlueprint: blueprint ?? "" });
  const check = useSiteInfoCheck();

  const proceed = async () => {
    if (!containsBlueprint) {
      await HooksRenderer.doActions("FromBlueprintSiteDetails:OnContinue", siteSettings);
      return;
    }
    $createSite.updateRequestedSite(siteName);
    try {
      await importBlueprint(siteSettings);
    } catch (error) {
      $createSite.updateRequestedSite(undefined);
      const reason = error instanceof IpcAsyncError ? error.messageMain : String(error);
      window.desktopShell.showErrorBox("Uh-oh! Unable to create site from Blueprint", `Error: ${reason}`);
    }
  };

  return (
    <NewSiteSite
      heading="What’s your site’s name?"
      bigSiteNameInput
      siteSettings={siteSettings}
      updateSiteSettings={updateSiteSettings}
      continueButtonText={containsBlueprint || isLoadingBlueprints ? "Create site from Blueprint" : "Continue"}
      // Before it is loaded, nobody knows whether the Blueprint is a saved one or an add-on's.
      isSubmitting={$createSite.isSubmitting || isLoadingBlueprints}
      onContinue={() =>
        check({ name: siteName, domain: siteDomain, path: sitePath }, () => void proceed().catch(reportError))
      }
      onGoBack={() => history.push("/main/create-site/from-blueprint")}
    />
  );
});

/** The site has what the user has entered, and everything else from the Blueprint. */
async function importBlueprint({ siteName, siteDomain, sitePath, blueprint }: NewSiteInfo): Promise<void> {
  const { userDataPath } = pageContext.processContext.shellPaths!;
  const zip = joinPaths(userDataPath, "blueprints", `${blueprint}.zip`);
  const manifest = await ipcAsync("importGetManifest", zip, { type: "orvel-blueprint" });
  sendIPCEvent("importSite", { ...manifest, zip, siteName, siteDomain, sitePath, blueprint: blueprint! });
}
