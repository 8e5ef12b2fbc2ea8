import { CloudUpload } from "lucide-react";
import { observer } from "mobx-react-lite";
import type { ReactNode } from "react";
import { EmptyArea } from "../_components/text/EmptyArea.tsx";
import { Title } from "../_components/text/Title.tsx";
import { useRootStores } from "../_stores/useRootStores.ts";
import styles from "./NoBackups.module.css";

interface NoBackupsProps {
  title: string;
  /** What can be done about it. */
  children?: ReactNode;
}

/** In place of a list of backups that has none. */
export function NoBackups({ title, children }: NoBackupsProps) {
  return (
    <EmptyArea border={false} fadeIn>
      <CloudUpload className={styles.picture} size={72} strokeWidth={4.5} absoluteStrokeWidth aria-hidden />
      <Title size="extra-large">{title}</Title>
      {children}
    </EmptyArea>
  );
}

interface NoSnapshotsProps {
  /** When there are none at all. */
  title: string;
}

/** In place of a list of snapshots of all sites that has none. */
export const NoSnapshots = observer(function NoSnapshots({ title }: NoSnapshotsProps) {
  const { hasSnapshots, hasMissedSnapshots } = useRootStores().$root.$backup;
  if (hasSnapshots) return <NoBackups title="No results found" />;
  return <NoBackups title={hasMissedSnapshots ? "Your backups can’t be listed" : title} />;
});
