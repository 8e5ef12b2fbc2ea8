import { EmptyArea } from "../_components/text/EmptyArea.tsx";
import { Text } from "../_components/text/Text.tsx";
import { Title } from "../_components/text/Title.tsx";
import { useVirtualRows } from "../_components/lists/useVirtualRows.ts";
import type { RemoteSite } from "../_stores/connect/ConnectHostAdapterRemoteSiteBase.ts";
import { ConnectSitesRemoteSiteCard } from "./ConnectSitesRemoteSiteCard.tsx";
import styles from "./RemoteSiteList.module.css";

interface RemoteSiteListProps {
  /** Those that were searched for, or all. */
  sites: readonly RemoteSite[];
  /** Shown below the others. */
  incompatibleSites: readonly RemoteSite[];
}

/** In pixels. */
const heights = { site: 72, heading: 48 };

/** Remote sites of one or several platforms. With hundreds of them, only the visible ones are rendered. */
export function RemoteSiteList({ sites, incompatibleSites }: RemoteSiteListProps) {
  const items = incompatibleSites.length > 0 ? [...sites, null, ...incompatibleSites] : sites;
  const { scroller, rows, totalHeight, onRowFocus, onBlur } = useVirtualRows({
    count: items.length,
    getHeight: (index) => (items[index] ? heights.site : heights.heading),
  });
  return (
    <div ref={scroller} className={styles.scroller} onBlur={onBlur}>
      <div className={styles.list} style={{ height: totalHeight }}>
        {rows.map(({ index, start, size }) => {
          const site = items[index];
          const key = site ? `${site.hostName}:${site.id}` : "heading";
          return (
            <div
              key={key}
              className={styles.row}
              data-last={!items[index + 1]}
              style={{ top: start, height: size }}
              onFocus={() => onRowFocus(index)}
            >
              {site ? (
                <ConnectSitesRemoteSiteCard remoteSite={site} />
              ) : (
                <Title size="medium">Incompatible sites</Title>
              )}
            </div>
          );
        })}
      </div>
    </div>
  );
}

export const NoRemoteSites = () => (
  <EmptyArea border={false} fadeIn>
    <Title>
      Looks like you don’t
      <br />
      have any hosted sites!
    </Title>
  </EmptyArea>
);

export const NoSearchResults = ({ term }: { term: string }) => (
  <EmptyArea border={false}>
    <div className={styles.nothing}>
      <Title>No results found for “{term}”</Title>
      <Text dimmed>
        Please make sure your words are spelled correctly or use less
        <br />
        or different keywords.
      </Text>
    </div>
  </EmptyArea>
);
