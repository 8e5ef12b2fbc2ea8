import { getElTrackAttrs } from "../../../shared/analytics/trackElements.ts";
import { ComboBox } from "../../_components/menus/ComboBox.tsx";
import type { ConnectEnvironment } from "../../_stores/connect/ConnectHostAdapterConfig.ts";
import type { RemoteSite } from "../../_stores/connect/ConnectHostAdapterRemoteSiteBase.ts";

interface ConnectDrawerEnvironmentSelectProps {
  remoteSite: RemoteSite | undefined;
  value: ConnectEnvironment | undefined;
  onChange: (environment: ConnectEnvironment) => void;
}

export function ConnectDrawerEnvironmentSelect({ remoteSite, value, onChange }: ConnectDrawerEnvironmentSelectProps) {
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
      options={Object.fromEntries(options)}
      value={value}
      onChange={(environment) => onChange(environment as ConnectEnvironment)}
    />
  );
}
