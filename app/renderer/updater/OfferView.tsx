import type { ReleaseRecord } from "../../main/features/updater/findRelease.ts";
import { getElTrackAttrs } from "../../shared/analytics/trackElements.ts";
import { processContext } from "../../shared/processContext.ts";
import { PrimaryButton } from "../_components/buttons/PrimaryButton.tsx";
import { TextButton } from "../_components/buttons/TextButton.tsx";
import { TextButtonExternal } from "../_components/buttons/TextButtonExternal.tsx";
import { Text } from "../_components/text/Text.tsx";
import { ipcAsync } from "../_helpers/ipcAsync.ts";
import { pageContext } from "../_helpers/pageContext.ts";
import { SmallWindow, SmallWindowButtons } from "../_page/SmallWindow.tsx";
import { ReleaseNotes } from "./ReleaseNotes.tsx";

interface OfferViewProps {
  release: ReleaseRecord;
  onInstall: () => void;
}

export function OfferView({ release: { version, changelogUrl, notes }, onInstall }: OfferViewProps) {
  const openChangelog = () => ipcAsync("browserService:launch", changelogUrl).catch(reportError);
  return (
    <SmallWindow title="Update available!" heading={`A new version of ${pageContext.productName} is available!`}>
      <Text dimmed>
        New version {version} is available. You have {processContext.orvelVersion}.{" "}
        <TextButtonExternal inline {...getElTrackAttrs("UpdaterViewChangelog")} href={changelogUrl}>
          See full changelog
        </TextButtonExternal>
      </Text>
      <ReleaseNotes address={changelogUrl} summary={notes} />
      <SmallWindowButtons>
        {process.platform === "linux" ? (
          <PrimaryButton {...getElTrackAttrs("UpdaterViewChangelogLinux")} size="large" onClick={openChangelog}>
            Get the latest version
          </PrimaryButton>
        ) : (
          <PrimaryButton {...getElTrackAttrs("UpdaterInstall")} size="large" onClick={onInstall}>
            Install update
          </PrimaryButton>
        )}
        <TextButton
          {...getElTrackAttrs("UpdaterRemindMeLater")}
          onClick={() => window.desktopShell.currentWindow.close()}
        >
          Remind me later
        </TextButton>
      </SmallWindowButtons>
    </SmallWindow>
  );
}
