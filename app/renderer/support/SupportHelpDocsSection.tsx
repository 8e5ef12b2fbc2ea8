import { FileText } from "lucide-react";
import { isWebAddress } from "../../shared/helpers/isWebAddress.ts";
import { readText } from "../../shared/helpers/readText.ts";
import { ButtonExternal } from "../_components/buttons/ButtonExternal.tsx";
import { TextButtonExternal } from "../_components/buttons/TextButtonExternal.tsx";
import { LoadingDots } from "../_components/feedback/LoadingDots.tsx";
import { Icon } from "../_components/Icon.tsx";
import { Text } from "../_components/text/Text.tsx";
import { Title } from "../_components/text/Title.tsx";
import { analyticsV2 } from "../_helpers/analyticsV2.ts";
import { ipcAsync } from "../_helpers/ipcAsync.ts";
import { useAnswer } from "../_hooks/useAnswer.ts";
import styles from "./Support.module.css";
import { supportLinks } from "./supportLinks.ts";

interface HelpDoc {
  title: string;
  url: string;
}

const SHOWN_DOCS = 6;

async function readHelpDocs(): Promise<HelpDoc[]> {
  const docs = ((await ipcAsync("supportPage:readFeed", "helpDocs")) ?? []) as HelpDoc[];
  return docs.slice(0, SHOWN_DOCS).map(({ title, url }) => ({ title: readText(title) ?? String(url), url }));
}

export function SupportHelpDocsSection() {
  return (
    <section className={styles.section}>
      <div className={styles.column}>
        <Title>Help docs</Title>
        <Text dimmed>
          Want to learn about a new feature or how to get started with Orvel? Check out all of our official
          documentation!
        </Text>
        <ButtonExternal
          primary
          href={supportLinks.helpDocs}
          onClick={() => analyticsV2.trackEvent("v2_support_read_helpdocs")}
        >
          Read help docs
        </ButtonExternal>
      </div>
      <div className={styles.column}>
        <Title tag="h3" size="medium">
          Commonly viewed docs
        </Title>
        <HelpDocs />
      </div>
    </section>
  );
}

function HelpDocs() {
  const { value: docs, error } = useAnswer("docs", readHelpDocs);
  if (error) {
    return (
      <Text dimmed>
        Shoot! We're having trouble loading the articles. You can{" "}
        <TextButtonExternal inline href={supportLinks.helpDocs}>
          access them here
        </TextButtonExternal>
      </Text>
    );
  }
  if (!docs) {
    return (
      <div className={styles.loading}>
        <LoadingDots />
        <Text dimmed>Loading articles...</Text>
      </div>
    );
  }
  return (
    <ul className={styles.docs}>
      {docs.map(({ title, url }, index) => (
        <li key={index}>
          <Icon of={FileText} />
          {isWebAddress(url) ? (
            <TextButtonExternal
              inline
              href={url}
              onClick={() => analyticsV2.trackEvent("v2_support_visit_helpdoc", { helpDocURL: url })}
            >
              {title}
            </TextButtonExternal>
          ) : (
            title
          )}
        </li>
      ))}
    </ul>
  );
}
