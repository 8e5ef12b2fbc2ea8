import { observer } from "mobx-react-lite";
import { useState, type ReactNode } from "react";
import { getElTrackAttrs } from "../../../shared/analytics/trackElements.ts";
import { VuzererorServiceSharedUtils } from "../../../shared/helpers/VuzererorServiceSharedUtils.ts";
import type { Site } from "../../../shared/models/Site.ts";
import { ServiceRendererUtils } from "../../_actions/ServiceRendererUtils.ts";
import { TextButton } from "../../_components/buttons/TextButton.tsx";
import { LoadingIndicator } from "../../_components/feedback/LoadingIndicator.tsx";
import { TableListRow } from "../../_components/lists/TableListRow.tsx";
import { TarnSelect } from "../../_components/menus/TarnSelect.tsx";
import { ipcAsync } from "../../_helpers/ipcAsync.ts";
import { useRootStores } from "../../_stores/useRootStores.ts";
import { useAnswer } from "../../_hooks/useAnswer.ts";
import { confirmSwap } from "./confirmSwap.tsx";
import { offerServices } from "./offerServices.ts";
import { PhpUpdateButton } from "./PhpUpdateButton.tsx";
import { useServiceNews } from "./useServiceNews.ts";

interface SiteInfoEnvironmentServiceRowProps {
  label: string;
  role: "http" | "php";
  /** The name of the service in sentences. */
  serviceText: string;
  site: Site;
  useOptionLabelServiceName?: boolean;
  useOptionLabelBinVersion?: boolean;
  /** Stands after the row's own controls. */
  children?: ReactNode;
}

/** Shows which service the site uses for a role, and lets the user choose another one or another version. */
export const SiteInfoEnvironmentServiceRow = observer(function SiteInfoEnvironmentServiceRow(
  props: SiteInfoEnvironmentServiceRowProps,
) {
  const { label, role, serviceText, site, children } = props;
  const { useOptionLabelServiceName: showsName = false, useOptionLabelBinVersion: showsVersion = false } = props;
  const { offline } = useRootStores().$root.$offline;
  const current = site.getSiteServiceByRole(role);
  const currentValue = current && ServiceRendererUtils.getOptionValueByService(current);
  // What the site has just moved to was not installed when the last answer came.
  const {
    value: services,
    error,
    askAgain,
  } = useAnswer(currentValue, () => ServiceRendererUtils.getAvailableServices(role));
  useServiceNews(site.id, askAgain);
  const [picked, setPicked] = useState<string>();
  const [isApplying, setIsApplying] = useState(false);
  const [hasFailed, setHasFailed] = useState(false);

  if (!current || !currentValue) return <TableListRow label={label}>None</TableListRow>;

  const { options, proposed } = offerServices({ role, current, services, showsName, showsVersion, offline });
  const changed = picked && picked !== currentValue ? picked : proposed;

  const apply = async (value: string) => {
    const { serviceName: name, binVersion: version } = VuzererorServiceSharedUtils.getServiceSettingValueDetails(value);
    await confirmSwap({ site, serviceText, showsName, current, next: { name, version } });
    setIsApplying(true);
    setHasFailed(false);
    try {
      await ipcAsync("SiteProvisionerService:swapService", { id: site.id }, role, name, version);
    } catch {
      setHasFailed(true);
    }
    setIsApplying(false);
    setPicked(undefined);
  };

  if (isApplying) {
    return (
      <TableListRow label={label}>
        <LoadingIndicator />
      </TableListRow>
    );
  }
  return (
    <TableListRow label={label}>
      <TarnSelect
        {...getElTrackAttrs("SiteSelectServiceSwap", role)}
        quiet
        aria-label={label}
        options={options}
        value={changed ?? currentValue}
        onChange={(value) => setPicked(value)}
      />
      {changed && (
        <TextButton
          {...getElTrackAttrs("SiteApplyServiceSwap", role)}
          onClick={() => void apply(changed).catch(() => setHasFailed(true))}
        >
          Apply
        </TextButton>
      )}
      {role === "php" && !changed && (
        <PhpUpdateButton site={site} version={current.version} onFailure={() => setHasFailed(true)} />
      )}
      {hasFailed && <strong>Error</strong>}
      {children}
      {/* Until then, only the site's own version can be chosen. */}
      {!services && !error && <LoadingIndicator />}
    </TableListRow>
  );
});
