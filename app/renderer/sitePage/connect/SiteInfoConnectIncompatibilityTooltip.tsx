import type { ReactNode } from "react";
import { getElTrackAttrs } from "../../../shared/analytics/trackElements.ts";
import { getTarnwellApp } from "../../../shared/constants/tarnwellApp.ts";
import { TextButtonExternal } from "../../_components/buttons/TextButtonExternal.tsx";
import { Tooltip } from "../../_components/feedback/Tooltip.tsx";
import { ExclamationIcon } from "../../_components/icons/icons.tsx";
import type { ConnectHostAdapterRemoteSiteIncompatKind } from "../../_stores/connect/connectIncompatibilities.ts";
import styles from "./SiteInfoConnect.module.css";

/** What a local site can have that stands against pushes and pulls. */
const names: Partial<Record<ConnectHostAdapterRemoteSiteIncompatKind, string>> = {
  multisite: "Multisite",
  zephal: "Zephal",
};

interface SiteInfoConnectIncompatibilityTooltipProps {
  incompats: readonly ConnectHostAdapterRemoteSiteIncompatKind[];
  children: ReactNode;
}

/** Says why a site can be neither pushed nor pulled. */
export function SiteInfoConnectIncompatibilityTooltip(props: SiteInfoConnectIncompatibilityTooltipProps) {
  const reasons = (
    <span className={styles.incompatibilities}>
      <ExclamationIcon />
      <span>
        <strong>Connect does not support:</strong>
        {props.incompats.map((kind) => (
          <div key={kind}>{names[kind]}</div>
        ))}
        <TextButtonExternal inline {...getElTrackAttrs("SiteIncompatLearnMore")} href={getTarnwellApp().orvelHelpUrl}>
          Learn More
        </TextButtonExternal>
      </span>
    </span>
  );
  return <Tooltip content={reasons}>{props.children}</Tooltip>;
}
