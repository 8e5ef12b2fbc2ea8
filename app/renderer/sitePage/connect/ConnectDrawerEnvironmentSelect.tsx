import { getElTrackAttrs } from "../../../shared/analytics/trackElements.ts";
import { ComboBox } from "../../_components/menus/ComboBox.tsx";
import type { ConnectEnvironment } from "../../_stores/connect/ConnectHostAdapterConfig.ts";
import type { RemoteSite } from "../../_stores/connect/ConnectHostAdapterRemoteSiteBase.ts";

interface ConnectDrawerEnvironmentSelectProps {
  remoteSite: RemoteSite | undefined;
  isLoading: boolean;
  value: ConnectEnvironment | undefined;
  onChange: (environment: ConnectEnvironment) => void;
}

export function ConnectDrawerEnvironmentSelect(props: ConnectDrawerEnvironmentSelectProps) {
  const { remoteSite, isLoading, value, onChange } = props;
  const options = remoteSite?.environments.map((environment) => [environment.value, environment]) ?? [];
  return (
    <ComboBox
      {...getElTrackAttrs("SelectEnvironment")}
      label="Environment type"
      size="large"
      showChosenIcon
      placeholder="Select environment"
      emptyText="No environments available"
      disabled={!remoteSite}
      isLoading={isLoading}
      loadingText="Loading environments..."
      options={Object.fromEntries(options)}
      value={value}
      onChange={(environment) => onChange(environment as ConnectEnvironment)}
    />
  );
}
