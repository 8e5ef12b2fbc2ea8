import { createSiteLinks } from "../../shared/analytics/helpLinks.ts";
import { TextButtonExternal } from "../_components/buttons/TextButtonExternal.tsx";
import { Divider } from "../_components/text/Divider.tsx";
import { AddonContent } from "../_screens/AddonContent.tsx";
import { PageTitleBar } from "../_screens/PageTitleBar.tsx";
import { withBannerContainer } from "../_screens/withBannerContainer.tsx";
import { BannerStoreDomain } from "../_stores/BannerStore.ts";
import styles from "./Blueprints.module.css";
import { BlueprintsList } from "./BlueprintsList.tsx";

/** Saved copies of sites, from which new sites are created. */
export const Blueprints = withBannerContainer(
  function Blueprints() {
    return (
      <>
        <PageTitleBar title="Blueprints">
          <TextButtonExternal href={createSiteLinks.BLUEPRINTS}>What are Blueprints?</TextButtonExternal>
        </PageTitleBar>
        <Divider />
        <div className={styles.page}>
          <BlueprintsList />
          <AddonContent hook="Blueprints_BlueprintsList:after" />
        </div>
      </>
    );
  },
  BannerStoreDomain.ALL,
  "Blueprints",
);
