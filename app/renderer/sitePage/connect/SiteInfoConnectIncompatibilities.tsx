import { getElTrackAttrs } from "../../../shared/analytics/trackElements.ts";
import { getTarnwellApp } from "../../../shared/constants/tarnwellApp.ts";
import { TextButtonExternal } from "../../_components/buttons/TextButtonExternal.tsx";
import { ExclamationIcon } from "../../_components/icons/icons.tsx";
import type { getConnectIncompats } from "../../_stores/connect/connectIncompatibilities.ts";
import styles from "./SiteInfoConnect.module.css";

const names: Partial<Record<ReturnType<typeof getConnectIncompats>[number], string>> = {
  multisite: "Multisite",
  zephal: "Zephal",
};

/** Says in a tooltip why a site can be neither pushed nor pulled. */
export const SiteInfoConnectIncompatibilities = ({
  incompats,
}: {
  incompats: ReturnType<typeof getConnectIncompats>;
}) => (
  <span className={styles.incompatibilities}>
    <ExclamationIcon />
    <span>
      <strong>Connect does not support:</strong>
      {incompats.map((kind) => (
        <div key={kind}>{names[kind]}</div>
      ))}
      <TextButtonExternal inline {...getElTrackAttrs("SiteIncompatLearnMore")} href={getTarnwellApp().orvelHelpUrl}>
        Learn More
      </TextButtonExternal>
    </span>
  </span>
);
