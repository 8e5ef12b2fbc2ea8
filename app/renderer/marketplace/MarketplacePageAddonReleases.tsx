import { useQuery } from "@apollo/client/react";
import { Text } from "../_components/text/Text.tsx";
import { Title } from "../_components/text/Title.tsx";
import { addonServiceClient } from "./addonServiceClient.ts";
import { MarkdownText } from "./MarkdownText.tsx";
import styles from "./AddonPage.module.css";
import { MarketplaceQueryError } from "./MarketplaceQueryError.tsx";
import { MarketplaceQueryLoader } from "./MarketplaceQueryLoader.tsx";
import { ADDONS_BY_SLUG_QUERY } from "./queries.ts";
import { TimeAgo } from "./TimeAgo.tsx";

/** All releases of an add-on with their notes, newest first. */
export function MarketplacePageAddonReleases({ slug }: { slug: string }) {
  const { data, loading, error, refetch } = useQuery(ADDONS_BY_SLUG_QUERY, {
    client: addonServiceClient,
    variables: { slug },
  });
  if (loading) return <MarketplaceQueryLoader />;
  if (!data) return <MarketplaceQueryError error={error} refetch={refetch} trackRole="Releases" />;
  const releases = data.addon?.releases ?? [];
  return (
    <section className={styles.facts}>
      <h2>Versions</h2>
      {releases.length === 0 && <p>This Add-on doesn&apos;t have any release notes.</p>}
      {releases.map(({ id, version, date, changelog }) => (
        <article key={id} className={styles.release}>
          <Title tag="h3" size="medium">
            {version}
          </Title>
          <Text size="small" dimmed>
            <TimeAgo date={date} />
          </Text>
          {changelog && <MarkdownText>{changelog}</MarkdownText>}
        </article>
      ))}
    </section>
  );
}
