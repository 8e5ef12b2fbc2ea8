import type { ConnectDirection } from "../../../shared/constants/connect.ts";
import { Divider } from "../../_components/text/Divider.tsx";
import type { ConnectHostAdapterConfig } from "../../_stores/connect/ConnectHostAdapterConfig.ts";
import styles from "./ConnectDrawer.module.css";
import { ConnectDrawerEnvironmentSelect } from "./ConnectDrawerEnvironmentSelect.tsx";
import { ConnectDrawerRemoteSiteSelect } from "./ConnectDrawerRemoteSiteSelect.tsx";
import { getTabPanelAttributes } from "./ConnectRemoteSiteTypeTabs.tsx";
import { IncludedContent } from "./IncludedContent.tsx";
import type { useTransferForm } from "./useTransferForm.ts";

interface ExistingSitePanelProps {
  form: ReturnType<typeof useTransferForm>;
  direction: ConnectDirection;
  hostAdapter: ConnectHostAdapterConfig;
  /** Whether the platform can't be reached. */
  hasFailed: boolean;
  /** What is missing for the transfer. */
  alerts: readonly string[];
}

/** The fields for a push to a site that is there, and for all pulls. */
export function ExistingSitePanel({ form, direction, hostAdapter, hasFailed, alerts }: ExistingSitePanelProps) {
  const { remoteSite, choices, changeChoices, chooseTarget } = form;
  return (
    <div {...(direction === "push" && getTabPanelAttributes("existing"))} className={styles.panel}>
      <ConnectDrawerRemoteSiteSelect
        hostAdapter={hostAdapter}
        remoteSites={form.remoteSites}
        isLoading={form.isLoading}
        hasFailed={hasFailed}
        value={remoteSite?.id}
        onChange={(remoteSiteId) => chooseTarget({ remoteSiteId })}
      />
      <ConnectDrawerEnvironmentSelect
        remoteSite={remoteSite}
        isLoading={form.isLoading}
        value={form.environment}
        onChange={(environment) => chooseTarget({ environment })}
      />
      <Divider />
      <IncludedContent direction={direction} choices={choices} changeChoices={changeChoices} alerts={alerts} />
    </div>
  );
}
