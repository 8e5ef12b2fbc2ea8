import { getElTrackAttrs } from "../../shared/analytics/trackElements.ts";
import { sendIPCEvent } from "../../shared/ipc/sendIPCEvent.ts";
import { PrimaryButton } from "../_components/buttons/PrimaryButton.tsx";
import { Text } from "../_components/text/Text.tsx";
import { SmallWindow, SmallWindowButtons } from "../_page/SmallWindow.tsx";
import styles from "./RelaunchView.module.css";

export function RelaunchView() {
  return (
    <SmallWindow title="Update available!" heading="Download complete!" centered>
      <div className={styles.text}>
        <Text dimmed>
          Your Orvel update is ready to be installed! Simply click “Quit &amp; Install,” and Orvel will automatically
          relaunch when finished.
        </Text>
      </div>
      <SmallWindowButtons>
        <PrimaryButton
          {...getElTrackAttrs("UpdaterQuitInstall")}
          size="large"
          onClick={() => sendIPCEvent("update-quit-and-install")}
        >
          Quit &amp; install
        </PrimaryButton>
      </SmallWindowButtons>
    </SmallWindow>
  );
}
