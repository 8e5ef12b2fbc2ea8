import type { ReactNode } from "react";
import { Route, Switch } from "react-router-dom";
import { gtr, ltr, validRange } from "semver";
import { getElTrackAttrs } from "../../shared/analytics/trackElements.ts";
import { routes } from "../../shared/constants/routes.ts";
import { processContext } from "../../shared/processContext.ts";
import { TextButton } from "../_components/buttons/TextButton.tsx";
import { Banner } from "../_components/feedback/Banner.tsx";
import { Avatar } from "../_components/icons/Avatar.tsx";
import { TabNav } from "../_components/navigation/TabNav.tsx";
import { Text } from "../_components/text/Text.tsx";
import { updater } from "../_helpers/mainProcess.ts";
import { AddonDetails, AddonFacts, AddonLinks } from "./AddonFacts.tsx";
import styles from "./AddonPage.module.css";
import { AddonPageLayout } from "./AddonPageLayout.tsx";
import { OFFLINE_SUPPORT, REQUIRES_ORVEL_ACCOUNT } from "./addonTables.ts";
import { MarkdownText } from "./MarkdownText.tsx";
import { MarketplaceInstallButton } from "./MarketplaceInstallButton.tsx";
import { MarketplacePageAddonReleases } from "./MarketplacePageAddonReleases.tsx";
import type { AddonPageRecord } from "./queries.ts";

interface CatalogueAddonPageProps {
  /** As it stands in the address. */
  slug: string;
  addon: AddonPageRecord;
}

/** The page of an add-on that the catalogue knows. */
export function CatalogueAddonPage({ slug, addon }: CatalogueAddonPageProps) {
  const { name, npmPackageName, details, developer, collaborators, categories } = addon;
  const release = addon.releases?.[0];
  const offlineSupport = OFFLINE_SUPPORT[npmPackageName] ?? "unknown";
  const toRoute = (route: string) => route.replace(":slug", () => slug);

  const side = (
    <>
      <MarketplaceInstallButton addon={addon} />
      <AddonDetails
        details={{
          Version: release?.version ?? "unknown",
          "Tested up to": release?.testedUpTo ?? "unknown",
          "Orvel requirement": release?.orvelRequirement ?? "unknown",
          License: details?.license ?? "",
          "Offline support": offlineSupport.charAt(0).toUpperCase() + offlineSupport.slice(1),
          "Orvel account": REQUIRES_ORVEL_ACCOUNT[npmPackageName] ? "Required" : "N/A",
        }}
      />
      {details && <AddonLinks {...details} />}
      {developer && (
        <AddonFacts title="Developed by">
          <Person name={developer.name} picture={developer.avatar?.original}>
            {developer.addonsCount} Add-on{developer.addonsCount > 1 && "s"}
          </Person>
        </AddonFacts>
      )}
      {collaborators && collaborators.length > 0 && (
        <AddonFacts title="Collaborators">
          {collaborators.map(({ name: person, avatar }) => (
            <Person key={person} name={person} picture={avatar?.original} />
          ))}
        </AddonFacts>
      )}
      {categories && categories.length > 0 && (
        <AddonFacts title="Categories">
          <ul className={styles.categories}>
            {categories.map((category) => (
              <li key={category.name}>{category.name}</li>
            ))}
          </ul>
        </AddonFacts>
      )}
    </>
  );
  return (
    <AddonPageLayout
      name={name}
      type={addon.type?.name}
      developer={developer?.name}
      picture={{ address: addon.avatar?.original, color: addon.color }}
      banner={<VersionBanner range={release?.orvelRequirement} />}
      side={side}
    >
      <TabNav
        aria-label="About this Add-on"
        tabs={[
          { path: toRoute(routes.ADDONS_SINGLE), label: "Overview" },
          { path: toRoute(routes.ADDONS_SINGLE_RELEASES), label: "Release notes" },
        ]}
      />
      <Switch>
        <Route exact path={routes.ADDONS_SINGLE}>
          {details?.overview && <MarkdownText>{details.overview}</MarkdownText>}
        </Route>
        <Route exact path={routes.ADDONS_SINGLE_RELEASES}>
          <MarketplacePageAddonReleases slug={slug} />
        </Route>
      </Switch>
    </AddonPageLayout>
  );
}

interface PersonProps {
  name: string;
  picture: string | null | undefined;
  children?: ReactNode;
}

function Person({ name, picture, children }: PersonProps) {
  return (
    <div className={styles.person}>
      <Avatar initials={name.charAt(0).toUpperCase()} url={picture ?? undefined} />
      <div>
        {name}
        {children && (
          <Text size="small" dimmed>
            {children}
          </Text>
        )}
      </div>
    </div>
  );
}

/** Says which of the two is too old if the add-on's latest release and this version don't fit. */
function VersionBanner({ range }: { range: string | null | undefined }) {
  const version = processContext.orvelVersion;
  if (!version || !range || !validRange(range)) return null;
  if (ltr(version, range)) {
    return (
      <Banner variant="warning">
        This Add-on requires a newer version of Orvel.{" "}
        <TextButton
          {...getElTrackAttrs("AddonRequiresNewerOrvelShowPrompt")}
          inline
          onClick={() => void updater.showPrompt().catch(reportError)}
        >
          Update to the Latest Version
        </TextButton>{" "}
        to install.
      </Banner>
    );
  }
  return (
    gtr(version, range) && (
      <Banner variant="warning">
        <strong>This Add-on needs to be updated to work with your version of Orvel.</strong>
      </Banner>
    )
  );
}
