import { createSiteLinks } from "../../shared/analytics/helpLinks.ts";
import { TextButtonExternal } from "../_components/buttons/TextButtonExternal.tsx";
import { AddonContent } from "../_page/AddonContent.tsx";
import { ErrorBoundaryDialog } from "../_page/ErrorBoundaryDialog.tsx";
import { PageTitleBar } from "../_page/PageTitleBar.tsx";
import { withBannerContainer } from "../_page/withBannerContainer.tsx";
import { BannerStoreDomain } from "../_stores/BannerStore.ts";
import styles from "./Blueprints.module.css";
import { BlueprintsList } from "./BlueprintsList.tsx";

/** Saved copies of sites, from which new sites are created. */
export const Blueprints = withBannerContainer(
  function Blueprints() {
    return (
      <>
        <PageTitleBar title="Blueprints" hasLine>
          <TextButtonExternal href={createSiteLinks.BLUEPRINTS}>What are Blueprints?</TextButtonExternal>
        </PageTitleBar>
        <div className={styles.page}>
          <BlueprintsList />
          <ErrorBoundaryDialog fallback={null}>
            <AddonContent hook="Blueprints_BlueprintsList:after" />
          </ErrorBoundaryDialog>
        </div>
      </>
    );
  },
  BannerStoreDomain.ALL,
  "Blueprints",
);
