import { gql } from "@apollo/client";
import { useFragment } from "@apollo/client/react";
import { ClockIcon } from "../../_components/icons/icons.tsx";
import { type Site, typed } from "../../_graphql/answers.ts";
import { formatLastStarted } from "./formatLastStarted.ts";
import styles from "./SiteInfoHeader.module.css";

const lastStartFragment = typed<Site<"siteLastStartedTimestamp">>(gql`
  fragment LastStart on Site {
    siteLastStartedTimestamp
  }
`);

/** Shows nothing for a site that was never started. */
export function SiteLastStartedTime({ siteID }: { siteID: string }) {
  // The window keeps all sites in its cache up to date, so this needs no request.
  const { data } = useFragment({ fragment: lastStartFragment, from: { __typename: "Site", id: siteID } });
  const timestamp = data.siteLastStartedTimestamp;
  if (!timestamp) return null;
  const started = new Date(timestamp);
  return (
    <span className={styles.lastStarted}>
      <ClockIcon />
      <span>
        <strong>Last started:</strong>&nbsp;
        <time dateTime={started.toISOString()}>{formatLastStarted(started)}</time>
      </span>
    </span>
  );
}
