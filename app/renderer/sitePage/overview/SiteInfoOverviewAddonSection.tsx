import type { AddonSection } from "../../../shared/types/AddonSection.ts";
import { Title } from "../../_components/text/Title.tsx";
import { InfoTooltip } from "./InfoTooltip.tsx";
import styles from "./SiteInfoOverview.module.css";

export function SiteInfoOverviewAddonSection({ title, tooltip, component }: AddonSection) {
  return (
    <>
      <Title size="medium">
        <span className={styles.heading}>
          {title}
          {tooltip && <InfoTooltip>{tooltip}</InfoTooltip>}
        </span>
      </Title>
      {component}
    </>
  );
}
