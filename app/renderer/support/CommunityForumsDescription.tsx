/*
 * Shows the fixed part of the support page that leads to the community forums: a button for
 * questions, and links for feature requests and bug reports. It has no state and loads nothing.
 */
import { Bell, Bug } from "lucide-react";
import { ButtonExternal } from "../_components/buttons/ButtonExternal.tsx";
import { TextButtonExternal } from "../_components/buttons/TextButtonExternal.tsx";
import { Icon } from "../_components/Icon.tsx";
import { Text } from "../_components/text/Text.tsx";
import { Title } from "../_components/text/Title.tsx";
import { analyticsV2 } from "../_helpers/analyticsV2.ts";
import styles from "./Support.module.css";
import { supportLinks } from "./supportLinks.ts";

/**
 * The addresses come from `supportLinks`, which the list of recent posts uses too, so a change
 * there can affect both.
 */
export function CommunityForumsDescription() {
  // Each `onClick` only records which link was used; the target itself is given by `href`. The
  // event names differ per link, so a new link needs its own name to be told apart in the
  // analytics.
  return (
    <div className={styles.column}>
      <Title>Community forums</Title>
      <Text dimmed>
        Join the discussion in the Orvel Community to get help troubleshooting, share a new feature idea, or brainstorm
        with other users!
      </Text>
      <ButtonExternal
        href={supportLinks.askCommunity}
        onClick={() => analyticsV2.trackEvent("v2_support_ask_community")}
      >
        Ask the Community
      </ButtonExternal>
      <ul className={styles.links}>
        <li>
          <Icon of={Bell} />
          <TextButtonExternal
            inline
            href={supportLinks.requestFeature}
            onClick={() => analyticsV2.trackEvent("v2_support_request_feature")}
          >
            Request a feature
          </TextButtonExternal>
        </li>
        <li>
          <Icon of={Bug} />
          <TextButtonExternal
            inline
            href={supportLinks.reportBug}
            onClick={() => analyticsV2.trackEvent("v2_support_report_bug")}
          >
            Report a bug
          </TextButtonExternal>
        </li>
      </ul>
    </div>
  );
}
