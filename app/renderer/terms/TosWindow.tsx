import { useState } from "react";
import { getElTrackAttrs } from "../../shared/analytics/trackElements.ts";
import { ORVELWP_LINKS } from "../../shared/constants/links.ts";
import { sendIPCEvent } from "../../shared/ipc/sendIPCEvent.ts";
import { PrimaryButton } from "../_components/buttons/PrimaryButton.tsx";
import { TextButtonExternal } from "../_components/buttons/TextButtonExternal.tsx";
import { Checkbox } from "../_components/inputs/Checkbox.tsx";
import { SmallWindow, SmallWindowButtons } from "../_page/SmallWindow.tsx";
import { TermsOfService } from "./TermsOfService.tsx";
import styles from "./TosWindow.module.css";

/** Asks the user to accept the terms. The main window opens only then. */
export function TosWindow() {
  const [isRead, setIsRead] = useState(false);
  return (
    <SmallWindow title="Legal" heading="We’ve updated Orvel’s Terms of Service!">
      <TermsOfService />
      <div className={styles.consent}>
        <Checkbox id="TermsCheckbox" checked={isRead} onChange={setIsRead}>
          <span>
            I have read and agree to{" "}
            <TextButtonExternal inline {...getElTrackAttrs("TermsGotoTOS")} href={ORVELWP_LINKS.TERMS_OF_SERVICE}>
              Orvel’s Terms of Service
            </TextButtonExternal>
          </span>
        </Checkbox>
      </div>
      <SmallWindowButtons>
        <PrimaryButton
          {...getElTrackAttrs("TermsAgree")}
          size="large"
          disabled={!isRead}
          onClick={() => sendIPCEvent("user-consent", true)}
        >
          I agree
        </PrimaryButton>
      </SmallWindowButtons>
    </SmallWindow>
  );
}
