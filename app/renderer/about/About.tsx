import { useState } from "react";
import { getElTrackAttrs } from "../../shared/analytics/trackElements.ts";
import { ORVELWP_LINKS } from "../../shared/constants/links.ts";
import { processContext } from "../../shared/processContext.ts";
import { CopyButton } from "../_components/buttons/CopyButton.tsx";
import { TextButton } from "../_components/buttons/TextButton.tsx";
import { TextButtonExternal } from "../_components/buttons/TextButtonExternal.tsx";
import { Mark } from "../_components/Mark.tsx";
import { Text } from "../_components/text/Text.tsx";
import { Title } from "../_components/text/Title.tsx";
import { pageContext } from "../_helpers/pageContext.ts";
import { Window } from "../_page/Window.tsx";
import styles from "./About.module.css";
import { Acknowledgements } from "./Acknowledgements.tsx";

export function About() {
  const [showsAcknowledgements, setShowsAcknowledgements] = useState(false);
  const version = `Version ${processContext.orvelVersion}`;

  if (showsAcknowledgements) {
    return (
      <Window FlexColumn title="Acknowledgements">
        <Acknowledgements onClose={() => setShowsAcknowledgements(false)} />
      </Window>
    );
  }
  return (
    <Window FlexColumn title="About">
      <main className={styles.product}>
        <Mark className={styles.mark} />
        <Title tag="h1" size="extra-large">
          {pageContext.productName}
        </Title>
        <div className={styles.version}>
          <Text bold selectable>
            {version}
          </Text>
          <CopyButton iconOnly text={version} aria-label="Copy version" />
        </div>
        <div className={styles.more}>
          <TextButton {...getElTrackAttrs("AboutAcknowledgementsShow")} onClick={() => setShowsAcknowledgements(true)}>
            Acknowledgements
          </TextButton>
          <TextButtonExternal {...getElTrackAttrs("AboutGotoTerms")} href={ORVELWP_LINKS.TERMS_OF_SERVICE}>
            Terms of Service
          </TextButtonExternal>
        </div>
      </main>
    </Window>
  );
}
