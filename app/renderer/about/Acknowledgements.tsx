import { useEffect, useState } from "react";
import { getElTrackAttrs } from "../../shared/analytics/trackElements.ts";
import { Close } from "../_components/buttons/Close.tsx";
import { LoadingIndicator } from "../_components/feedback/LoadingIndicator.tsx";
import { ScrollShadow } from "../_components/text/ScrollShadow.tsx";
import { Title } from "../_components/text/Title.tsx";
import { ipcAsync } from "../_helpers/ipcAsync.ts";
import styles from "./About.module.css";
import { formatCredits } from "./formatCredits.ts";

/** Shows the credits for the work of others that the application uses. */
export function Acknowledgements({ onClose }: { onClose: () => void }) {
  const [credits, setCredits] = useState<string>();
  useEffect(() => {
    ipcAsync("windowFiles:readCredits").then(
      (html) => setCredits(formatCredits(html)),
      () => setCredits("<p>The acknowledgements could not be read.</p>"),
    );
  }, []);

  return (
    <>
      <header className={styles.header}>
        <Title tag="h1" size="medium">
          Acknowledgements
        </Title>
        <Close
          {...getElTrackAttrs("AboutAcknowledgementsHide")}
          aria-label="Close acknowledgements"
          onClick={onClose}
        />
      </header>
      <ScrollShadow>
        {credits === undefined ? (
          <LoadingIndicator />
        ) : (
          // This HTML is safe, because the file is part of the application.
          <div className={styles.credits} dangerouslySetInnerHTML={{ __html: credits }} />
        )}
      </ScrollShadow>
    </>
  );
}
