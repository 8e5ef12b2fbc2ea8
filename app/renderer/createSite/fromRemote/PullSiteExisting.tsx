import { CloudUpload } from "lucide-react";
import { useState, type ReactNode } from "react";
import { getElTrackAttrs } from "../../../shared/analytics/trackElements.ts";
import { getTarnwellApp } from "../../../shared/constants/tarnwellApp.ts";
import { getHostConnectionRemoteSiteId } from "../../../shared/helpers/hostConnections.ts";
import { sendIPCEvent } from "../../../shared/ipc/sendIPCEvent.ts";
import type { SiteJSON } from "../../../shared/types/SiteJSON.ts";
import { PrimaryButton } from "../../_components/buttons/PrimaryButton.tsx";
import { TextButton } from "../../_components/buttons/TextButton.tsx";
import { Icon } from "../../_components/Icon.tsx";
import { ComboBox } from "../../_components/menus/ComboBox.tsx";
import type { ComboBoxOption } from "../../_components/menus/OptionList.tsx";
import { Caution } from "../../_components/text/Caution.tsx";
import { Divider } from "../../_components/text/Divider.tsx";
import type { ConnectEnvironment } from "../../_stores/connect/ConnectHostAdapterConfig.ts";
import type { RemoteSite } from "../../_stores/connect/ConnectHostAdapterRemoteSiteBase.ts";
import { useRootStores } from "../../_stores/useRootStores.ts";
import { CreateStep, Question } from "../CreateStep.tsx";
import { ConnectRemoteOptions } from "./ConnectRemoteOptions.tsx";

interface PullSiteExistingProps {
  remoteSite: RemoteSite;
  /** The tabs of the sheet. */
  navigation: ReactNode;
  onGoBack: () => void;
  sites: Readonly<Record<string, SiteJSON>>;
}

/** Pulls a remote site into one that is there already. */
export function PullSiteExisting({ remoteSite, navigation, onGoBack, sites }: PullSiteExistingProps) {
  const { $sites } = useRootStores().$root;
  const [siteId, setSiteId] = useState<string>();
  const [environment, setEnvironment] = useState<ConnectEnvironment>();
  // It may have been deleted meanwhile.
  const $site = siteId === undefined ? undefined : $sites.getSiteStoreBySiteId(siteId);

  const pull = () => {
    if (!$site || !environment) return;
    sendIPCEvent("goToRoute", `/main/site-info/${$site.id}`);
    remoteSite.$hostAdapter.pullSiteNew($site.siteData.toJSON(), remoteSite, environment, true);
  };

  return (
    <CreateStep
      title={`Connect ${remoteSite.remoteSiteName}`}
      isDense
      caution={
        $site && (
          <Caution>
            This replaces the files and database of <strong>{$site.name}</strong> on this computer.
          </Caution>
        )
      }
      actions={
        <>
          <PrimaryButton
            {...getElTrackAttrs("PullSiteExistingContinue")}
            size="large"
            disabled={!$site || !environment}
            onClick={pull}
          >
            Connect & Pull Site
          </PrimaryButton>
          <TextButton size="large" onClick={onGoBack}>
            Go back
          </TextButton>
        </>
      }
    >
      {navigation}
      <ComboBox
        {...getElTrackAttrs("PullSiteSelectExisting")}
        label={<Question>Where should we put this site?</Question>}
        placeholder="Select a Orvel site..."
        emptyText="No Orvel sites available"
        size="large"
        autofocus
        options={Object.fromEntries(Object.values(sites).map((site) => [site.id, describeOption(site)]))}
        optionGroups={{
          connected: { label: "Already connected" },
          incompatible: {
            label: "Incompatible sites",
            linkText: "More info",
            linkHref: getTarnwellApp().orvelHelpUrl,
          },
        }}
        value={siteId}
        onChange={setSiteId}
      />
      <Divider />
      <ConnectRemoteOptions remoteSite={remoteSite} environment={environment} onChangeConnectRemote={setEnvironment} />
    </CreateStep>
  );
}

function describeOption(site: SiteJSON): ComboBoxOption {
  const { name: label, environment, multiSite } = site;
  if (multiSite || environment === "custom") return { label, disabled: true, optionGroup: "incompatible" };
  if (!getHostConnectionRemoteSiteId(site)) return { label };
  return { label, disabled: true, optionGroup: "connected", mark: <Icon of={CloudUpload} /> };
}
