import { useState } from "react";
import { Redirect, type RouteComponentProps } from "react-router-dom";
import { getElTrackAttrs } from "../../shared/analytics/trackElements.ts";
import { formatHomePath } from "../../shared/helpers/formatHomePath.ts";
import { joinPaths } from "../../shared/helpers/joinPaths.ts";
import { toFileName } from "../../shared/helpers/toFileName.ts";
import { sendIPCEvent } from "../../shared/ipc/sendIPCEvent.ts";
import type { SiteJSON } from "../../shared/types/SiteJSON.ts";
import { BasicInput } from "../_components/inputs/BasicInput.tsx";
import { Text } from "../_components/text/Text.tsx";
import { readSettingsGroup } from "../_helpers/readRecord.ts";
import { ExclusionFilterHelp } from "../_page/ExclusionFilterHelp.tsx";
import type { RouteChildrenProps } from "../app/routeChildrenProps.ts";
import { useAnswer } from "../_hooks/useAnswer.ts";
import { SettingsPane } from "../_page/SettingsPane.tsx";
import styles from "./ExportSite.module.css";

type ExportSiteProps = RouteComponentProps<{ siteID: string }> & Pick<RouteChildrenProps, "sites">;

/** Asks which files to leave out and where to save the archive. The site's page then shows the progress. */
export function ExportSite({ match, history, sites }: ExportSiteProps) {
  const site = sites[match.params.siteID];
  if (!site) return <Redirect to="/main" />;
  // What was typed for one site is not meant for the next.
  return <ExportPane key={site.id} site={site} onCancel={() => history.push(`/main/site-info/${site.id}/`)} />;
}

interface ExportPaneProps {
  site: Pick<SiteJSON, "id" | "name">;
  onCancel: () => void;
}

function ExportPane({ site: { id, name }, onCancel }: ExportPaneProps) {
  const { value: usualFilter, error } = useAnswer("filter", async () => (await readSettingsGroup("exporting")).filter);
  const [typedFilter, setTypedFilter] = useState<string>();
  const filter = typedFilter ?? usualFilter ?? "";
  const field = getElTrackAttrs("FileExclusionFilter");

  const exportSite = async () => {
    const { canceled, filePath } = await window.desktopShell.showSaveDialog({
      title: "Export site",
      buttonLabel: "Export",
      defaultPath: joinPaths(formatHomePath("~/Desktop"), toFileName(name)),
      filters: [{ name: "Zip Archives", extensions: ["zip"] }],
    });
    if (!canceled && filePath) sendIPCEvent("exportSite", { site: { id, name }, outputPath: filePath, filter });
  };

  return (
    <main className={styles.page}>
      <SettingsPane
        title={`Export Site: ${name}`}
        applyLabel="Export site"
        onApply={exportSite}
        // Without the filter, the archive would hold everything.
        disabledApply={usualFilter === undefined && error === undefined}
        showCancel
        onCancel={onCancel}
      >
        <div className={styles.filter}>
          <label htmlFor={field?.id}>File exclusion filter</label>
          <div className={styles.field}>
            <BasicInput
              {...field}
              aria-describedby="export-filter-help"
              autofocus
              value={filter}
              onChange={(event) => setTypedFilter(event.target.value)}
            />
            <Text id="export-filter-help" size="small" dimmed>
              <ExclusionFilterHelp from="this export" />
            </Text>
          </div>
        </div>
      </SettingsPane>
    </main>
  );
}
