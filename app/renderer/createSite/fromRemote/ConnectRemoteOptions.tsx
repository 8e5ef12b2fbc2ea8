import { getElTrackAttrs } from "../../../shared/analytics/trackElements.ts";
import { ComboBox } from "../../_components/menus/ComboBox.tsx";
import type { ConnectEnvironment } from "../../_stores/connect/ConnectHostAdapterConfig.ts";
import type { RemoteSite } from "../../_stores/connect/ConnectHostAdapterRemoteSiteBase.ts";

interface ConnectRemoteOptionsProps {
  remoteSite: RemoteSite;
  environment: ConnectEnvironment | undefined;
  onChangeConnectRemote: (environment: ConnectEnvironment) => void;
}

/** Asks which environment of a remote site is pulled. */
export function ConnectRemoteOptions({ remoteSite, environment, onChangeConnectRemote }: ConnectRemoteOptionsProps) {
  return (
    <ComboBox
      {...getElTrackAttrs("SelectEnvironment")}
      label="Select environment"
      placeholder="Select environment"
      size="large"
      striped
      showChosenIcon
      options={Object.fromEntries(remoteSite.environments.map((option) => [option.value, option]))}
      value={environment}
      onChange={(value) => onChangeConnectRemote(value as ConnectEnvironment)}
    />
  );
}
