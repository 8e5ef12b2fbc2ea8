import { observer } from "mobx-react-lite";
import { getElTrackAttrs } from "../../../shared/analytics/trackElements.ts";
import { SitePicture } from "../../_components/icons/SitePicture.tsx";
import { ComboBox } from "../../_components/menus/ComboBox.tsx";
import { connectIncompatibilities } from "../../_stores/connect/connectIncompatibilities.ts";
import type { ConnectHostAdapterConfig } from "../../_stores/connect/ConnectHostAdapterConfig.ts";
import type { RemoteSite } from "../../_stores/connect/ConnectHostAdapterRemoteSiteBase.ts";
import { findObstacle } from "./findTarget.ts";

interface ConnectDrawerRemoteSiteSelectProps {
  hostAdapter: ConnectHostAdapterConfig;
  remoteSites: readonly RemoteSite[];
  isLoading: boolean;
  hasFailed: boolean;
  value: string | undefined;
  onChange: (remoteSiteId: string) => void;
}

export const ConnectDrawerRemoteSiteSelect = observer(function ConnectDrawerRemoteSiteSelect(
  props: ConnectDrawerRemoteSiteSelectProps,
) {
  const { hostAdapter, remoteSites, isLoading, hasFailed, value, onChange } = props;
  const { name, helpUrl } = hostAdapter;
  const emptyText = hasFailed ? `${name} can’t be reached right now` : "No sites available";
  const options = remoteSites.map((site) => {
    const obstacle = findObstacle(site);
    const option = {
      label: site.remoteSiteName,
      icon: <SitePicture isSmall src={site.imgSrc} />,
      ...(obstacle && {
        disabled: true,
        optionGroup: "incompatible",
        secondaryText: connectIncompatibilities[obstacle],
      }),
    };
    return [site.id, option] as const;
  });
  return (
    <ComboBox
      {...getElTrackAttrs("ConnectSiteSelect")}
      label={`${name}\u00a0site`}
      size="large"
      showChosenIcon
      placeholder={options.length > 0 ? `Select a site on ${name}...` : emptyText}
      disabled={options.length === 0}
      isLoading={isLoading}
      loadingText={`Loading ${name} Sites…`}
      options={Object.fromEntries(options)}
      optionGroups={{
        incompatible: { label: "Incompatible sites", ...(helpUrl && { linkText: "More info", linkHref: helpUrl }) },
      }}
      value={value}
      onChange={onChange}
    />
  );
});
