import { PrimaryButton } from "../_components/buttons/PrimaryButton.tsx";
import { FileAddedIcon } from "../_components/icons/icons.tsx";
import { Mark } from "../_components/Mark.tsx";
import { EmptyArea } from "../_components/text/EmptyArea.tsx";
import { Title } from "../_components/text/Title.tsx";
import { withBannerContainer } from "../_page/withBannerContainer.tsx";
import { BannerStoreDomain } from "../_stores/BannerStore.ts";
import type { RouteChildrenProps } from "../app/routeChildrenProps.ts";
import styles from "./SelectSite.module.css";

/** Shown beside the list of sites while no site is open, or alone if there are no sites. */
export const SelectSite = withBannerContainer(
  function SelectSite({ sites }: Pick<RouteChildrenProps, "sites">) {
    if (Object.keys(sites).length > 0) {
      return (
        <EmptyArea border={false} fadeIn>
          <Title>Select a site</Title>
        </EmptyArea>
      );
    }
    return (
      <EmptyArea border={false} fadeIn>
        <Mark className={styles.mark} />
        <Title tag="h1" size="extra-large">
          Looks like you haven’t
          <br />
          created any sites yet!
        </Title>
        <PrimaryButton size="large" to="/main/create-site" leftIcon={<FileAddedIcon />}>
          Create a new site
        </PrimaryButton>
      </EmptyArea>
    );
  },
  BannerStoreDomain.ALL,
  "Select a site",
);
