import { useState } from "react";
import { getElTrackAttrs } from "../../../shared/analytics/trackElements.ts";
import { TextButton } from "../../_components/buttons/TextButton.tsx";
import { TableListRow } from "../../_components/lists/TableListRow.tsx";
import { ipcAsync } from "../../_helpers/ipcAsync.ts";
import type { ShownSite } from "./ShownSite.ts";

const texts: Partial<Record<string, string>> = { "ms-subdir": "Subdirectories", "ms-subdomain": "Subdomains" };

export function MultisiteRow({ site: { id, multiSite }, siteStatus }: ShownSite) {
  const [isSyncing, setIsSyncing] = useState(false);
  const sync = () => {
    setIsSyncing(true);
    ipcAsync("multiSite:syncSubdomains", { id })
      .catch(reportError)
      .finally(() => setIsSyncing(false));
  };
  return (
    <TableListRow label="Multisite">
      {texts[multiSite ?? ""] ?? "No"}
      {multiSite === "ms-subdomain" && siteStatus === "running" && (
        <TextButton {...getElTrackAttrs("SiteSyncMultisiteDomains")} busy={isSyncing} onClick={sync}>
          Sync MultiSite domains to hosts file
        </TextButton>
      )}
    </TableListRow>
  );
}
