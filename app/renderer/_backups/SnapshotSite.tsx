import type { BackupMetadata } from "../../shared/types/BackupMetadata.ts";
import { Text } from "../_components/text/Text.tsx";

/** The site of a backup, on two lines. Old versions left out some of it. */
export function SnapshotSite({ siteName, siteDomain }: Partial<BackupMetadata>) {
  return (
    <div>
      <Text ellipsis bold>
        {siteName || "Unnamed Site"}
      </Text>
      <Text ellipsis size="small" dimmed>
        {siteDomain || "No domain specified"}
      </Text>
    </div>
  );
}
