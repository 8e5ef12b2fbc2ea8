import { isValidElement, useState, type ReactNode } from "react";
import { getElTrackAttrs } from "../../shared/analytics/trackElements.ts";
import { joinPaths } from "../../shared/helpers/joinPaths.ts";
import { proposeSiteNicename } from "../../shared/helpers/proposeSiteNicename.ts";
import type { NewSiteInfo } from "../../shared/types/AddSiteRequest.ts";
import { PrimaryButton } from "../_components/buttons/PrimaryButton.tsx";
import { TextButton } from "../_components/buttons/TextButton.tsx";
import { BasicInput } from "../_components/inputs/BasicInput.tsx";
import { Divider } from "../_components/text/Divider.tsx";
import { Text } from "../_components/text/Text.tsx";
import { Title } from "../_components/text/Title.tsx";
import { pageContext } from "../_helpers/pageContext.ts";
import { SiteData } from "../_helpers/SiteData.ts";
import { AddonContent } from "../_page/AddonContent.tsx";
import { ErrorBoundaryDialog } from "../_page/ErrorBoundaryDialog.tsx";
import type { ConnectEnvironment } from "../_stores/connect/ConnectHostAdapterConfig.ts";
import type { RemoteSite } from "../_stores/connect/ConnectHostAdapterRemoteSiteBase.ts";
import { CreateStep, Question } from "./CreateStep.tsx";
import { ConnectRemoteOptions } from "./fromRemote/ConnectRemoteOptions.tsx";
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
  /** The site that is pulled. Its environment is chosen here too. */
  remoteSite?: RemoteSite;
  /** Whether the remote site has a staging environment. */
  stagingEnabled?: boolean;
  onChangeConnectRemote?: (environment: ConnectEnvironment) => void;
  /** While the site is being created. The user can't ask for it again. */
  isSubmitting?: boolean;
}

/** Asks for the name, the domain and the folder of a site that is made from something else. */
export function NewSiteSite(props: NewSiteSiteProps) {
  const { heading, sourceName, sourceType, navigation, siteSettings, updateSiteSettings } = props;
  const { onContinue, onGoBack, continueButtonText = "Continue", bigSiteNameInput = false } = props;
  const { remoteSite, stagingEnabled = false, onChangeConnectRemote } = props;
  const [state, setState] = useState(() => ({ given: siteSettings, place: readPlace(siteSettings) }));
  // Nobody should pull the live site only because it comes first.
  const [connectRemote, setConnectRemote] = useState<ConnectEnvironment | undefined>(
    remoteSite ? undefined : "production",
  );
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
    const niceName = proposeSiteNicename(name, tld, SiteData.getSites());
    change({
      siteName: name,
      siteDomain: niceName + tld,
      sitePath: joinPaths(sitesPath, niceName),
    });
  };

  const changeRemote = (environment: ConnectEnvironment) => {
    setConnectRemote(environment);
    onChangeConnectRemote?.(environment);
  };

  const hasRemote = connectRemote === "staging" ? stagingEnabled : connectRemote !== undefined;
  const hasSource = Boolean(sourceName || sourceType);
  const isFromBackup = isValidElement<{ backupMetadata?: unknown }>(sourceName) && "backupMetadata" in sourceName.props;
  return (
    <CreateStep
      title={heading}
      isDense={remoteSite !== undefined}
      onSubmit={onContinue}
      actions={
        <>
          <PrimaryButton
            {...getElTrackAttrs("NewSiteContinue2")}
            type="submit"
            size="large"
            disabled={!hasRemote || !place.siteName || !place.siteDomain || !place.sitePath}
            busy={props.isSubmitting}
          >
            {continueButtonText}
          </PrimaryButton>
          <TextButton size="large" onClick={onGoBack}>
            Go back
          </TextButton>
          <ErrorBoundaryDialog fallback={null}>
            <AddonContent hook="NewSiteSite_AfterContent" args={[{ ...place, connectRemote }]} />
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
          label={remoteSite ? <Question>What should we call your new Orvel site?</Question> : "Orvel site name"}
          hideLabel={bigSiteNameInput && !remoteSite}
          size={bigSiteNameInput ? "big" : "large"}
          autofocus
          value={place.siteName}
          onChange={(event) => changeName(event.target.value)}
        />
      </div>
      {remoteSite && (
        <>
          <Divider />
          <ConnectRemoteOptions
            remoteSite={remoteSite}
            environment={connectRemote}
            onChangeConnectRemote={changeRemote}
          />
        </>
      )}
      <SitePlaceFields siteDomain={place.siteDomain} sitePath={place.sitePath} onChange={change} />
    </CreateStep>
  );
}

function readPlace({ siteName = "", siteDomain = "", sitePath }: Partial<SitePlace>): SitePlace {
  return { siteName, siteDomain, sitePath: sitePath || joinPaths(pageContext.newSiteDefaults.sitesPath) };
}
