import type { AddonRecord } from "../../shared/types/AddonRecord.ts";
import { AddonDetails, AddonLinks } from "./AddonFacts.tsx";
import styles from "./AddonPage.module.css";
import { AddonPageLayout } from "./AddonPageLayout.tsx";
import { describeAddon } from "./describeAddon.ts";

/** The page of an installed add-on that the catalogue doesn't know. */
export function PackagedAddonPage({ addon }: { addon: AddonRecord }) {
  const { developer, description, license, iconAddress, color, ...links } = describeAddon(addon);
  return (
    <AddonPageLayout
      name={addon.productName || addon.name}
      type="Add-on"
      developer={developer}
      picture={{ address: iconAddress, color }}
      side={
        <>
          <AddonDetails details={{ Version: addon.version || "unknown", License: license }} />
          <AddonLinks {...links} />
        </>
      }
    >
      {description && <p className={styles.description}>{description}</p>}
    </AddonPageLayout>
  );
}
