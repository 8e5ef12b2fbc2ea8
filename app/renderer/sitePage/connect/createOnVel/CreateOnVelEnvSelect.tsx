import { EnvironmentBadge } from "../../../_components/feedback/EnvironmentBadge.tsx";
import { ComboBox } from "../../../_components/menus/ComboBox.tsx";
import type { ConnectEnvironment } from "../../../_stores/connect/ConnectHostAdapterConfig.ts";

const environments = ["production", "staging", "development"] as const;
const options = Object.fromEntries(
  environments.map((environment) => [
    environment,
    {
      label: environment,
      icon: <EnvironmentBadge environment={environment} id={`vel-env-select-${environment}-icon`} />,
    },
  ]),
);

interface CreateOnVelEnvSelectProps {
  value: ConnectEnvironment;
  onChange: (environment: ConnectEnvironment) => void;
  disabled: boolean;
}

export const CreateOnVelEnvSelect = ({ onChange, ...select }: CreateOnVelEnvSelectProps) => (
  <ComboBox
    {...select}
    label="Environment type"
    size="large"
    showChosenIcon
    placeholder="Select environment type"
    options={options}
    onChange={(environment) => onChange(environment as ConnectEnvironment)}
  />
);
