import { isValidElement, useState, type ReactNode } from "react";
import { getElTrackAttrs } from "../../shared/analytics/trackElements.ts";
import { formatSiteNicename } from "../../shared/helpers/formatSiteNicename.ts";
import { joinPaths } from "../../shared/helpers/joinPaths.ts";
import type { NewSiteInfo } from "../../shared/types/AddSiteRequest.ts";
import { PrimaryButton } from "../_components/buttons/PrimaryButton.tsx";
import { TextButton } from "../_components/buttons/TextButton.tsx";
import { BasicInput } from "../_components/inputs/BasicInput.tsx";
import { Text } from "../_components/text/Text.tsx";
import { Title } from "../_components/text/Title.tsx";
import { pageContext } from "../_helpers/pageContext.ts";
import { AddonContent } from "../_page/AddonContent.tsx";
import { ErrorBoundaryDialog } from "../_page/ErrorBoundaryDialog.tsx";
import { CreateStep } from "./CreateStep.tsx";
import styles from "./NewSiteSite.module.css";
import { SitePlaceFields } from "./SitePlaceFields.tsx";

type SitePlace = Pick<NewSiteInfo, "siteName" | "siteDomain" | "sitePath">;

interface NewSiteSiteProps {
  heading: ReactNode;
  /** What the site is made from, for example the path of an archive. */
  sourceName?: ReactNode;
  /** The kind of source. */
  sourceType?: ReactNode;
  /** Shown below the source. */
  navigation?: ReactNode;
  siteSettings: Partial<SitePlace>;
  /** Called with each change. */
  updateSiteSettings: (changes: Partial<SitePlace>) => unknown;
  /** The values still have to be checked. */
  onContinue: () => void;
  onGoBack: () => void;
  continueButtonText?: string;
  /** Makes the name the main field, without a label. */
  bigSiteNameInput?: boolean;
  /** While the site is being created. The user can't ask for it again. */
  isSubmitting?: boolean;
}

/** Asks for the name, the domain and the folder of a site that is made from something else. */
export function NewSiteSite(props: NewSiteSiteProps) {
  const { heading, sourceName, sourceType, navigation, siteSettings, updateSiteSettings } = props;
  const { onContinue, onGoBack, continueButtonText = "Continue", bigSiteNameInput = false } = props;
  const [state, setState] = useState(() => ({ given: siteSettings, place: readPlace(siteSettings) }));
  // The settings may also change elsewhere.
  if (state.given !== siteSettings) {
    // A folder that the user has just cleared stays empty.
    const isSameFolder = siteSettings.sitePath === state.place.sitePath;
    const place = { ...readPlace(siteSettings), ...(isSameFolder && { sitePath: state.place.sitePath }) };
    setState({ given: siteSettings, place });
  }
  const { place } = state;

  const change = (changes: Partial<SitePlace>) => {
    setState((last) => ({ ...last, place: { ...last.place, ...changes } }));
    updateSiteSettings(changes);
  };
  const changeName = (name: string) => {
    const { sitesPath, tld } = pageContext.newSiteDefaults;
    const niceName = formatSiteNicename(name);
    change({
      siteName: name,
      siteDomain: niceName + tld,
      sitePath: joinPaths(sitesPath, niceName),
    });
  };

  const hasSource = Boolean(sourceName || sourceType);
  const isFromBackup = isValidElement<{ backupMetadata?: unknown }>(sourceName) && "backupMetadata" in sourceName.props;
  return (
    <CreateStep
      title={heading}
      actions={
        <>
          <PrimaryButton
            {...getElTrackAttrs("NewSiteContinue2")}
            size="large"
            disabled={!place.siteName || !place.siteDomain || !place.sitePath}
            busy={props.isSubmitting}
            onClick={onContinue}
          >
            {continueButtonText}
          </PrimaryButton>
          <TextButton size="large" onClick={onGoBack}>
            Go back
          </TextButton>
          <ErrorBoundaryDialog fallback={null}>
            <AddonContent hook="NewSiteSite_AfterContent" args={[place]} />
          </ErrorBoundaryDialog>
        </>
      }
    >
      {hasSource && (
        <div>
          {sourceType && <Text bold>{sourceType}</Text>}
          <Text tag="div" dimmed>
            {sourceName}
          </Text>
        </div>
      )}
      {navigation}
      <div className={styles.information}>
        {hasSource && <Title size="medium">{isFromBackup ? "New site information" : "Site information"}</Title>}
        <BasicInput
          {...getElTrackAttrs("NewSiteName")}
          label="Orvel site name"
          hideLabel={bigSiteNameInput}
          size={bigSiteNameInput ? "big" : "large"}
          autofocus
          value={place.siteName}
          onChange={(event) => changeName(event.target.value)}
        />
      </div>
      <SitePlaceFields siteDomain={place.siteDomain} sitePath={place.sitePath} onChange={change} />
    </CreateStep>
  );
}

function readPlace({ siteName = "", siteDomain = "", sitePath }: Partial<SitePlace>): SitePlace {
  return { siteName, siteDomain, sitePath: sitePath || joinPaths(pageContext.newSiteDefaults.sitesPath) };
}
