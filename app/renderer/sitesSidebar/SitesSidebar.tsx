import { computed } from "mobx";
import { observer } from "mobx-react-lite";
import { useState } from "react";
import { getElTrackAttrs } from "../../shared/analytics/trackElements.ts";
import { TextButton } from "../_components/buttons/TextButton.tsx";
import { StopIcon } from "../_components/icons/icons.tsx";
import { Title } from "../_components/text/Title.tsx";
import { ipcAsync } from "../_helpers/ipcAsync.ts";
import type { SiteStore } from "../_stores/SiteStore.ts";
import { useRootStores } from "../_stores/useRootStores.ts";
import { SiteRow } from "./SiteRow.tsx";
import styles from "./SitesSidebar.module.css";

interface SitesSidebarProps {
  selectedSites: readonly string[];
  selectSite: (siteId: string, goToRoute?: boolean, replace?: boolean) => void;
  /** True while the window has just opened. */
  fadeIn: boolean;
}

/** All sites with their status, sorted by name. */
export const SitesSidebar = observer(function SitesSidebar({ selectedSites, selectSite, fadeIn }: SitesSidebarProps) {
  const { $sites } = useRootStores().$root;
  const [sorted] = useState(() => computed(() => sortByName($sites.sites)));
  const [select] = useState(() => (siteId: string) => selectSite(siteId, true, true));
  return (
    <aside className={styles.sidebar} data-fade-in={fadeIn}>
      <header className={styles.header}>
        <Title tag="h1" size="medium">
          Orvel sites
        </Title>
      </header>
      <nav className={styles.sites} aria-label="Site List and Groups">
        <ul>
          {sorted.get().map((site) => (
            <SiteRow key={site.id} site={site} isSelected={selectedSites.includes(site.id)} onSelect={select} />
          ))}
        </ul>
      </nav>
      <StatusBar />
    </aside>
  );
});

/** Ignores upper and lower case. */
function sortByName(sites: readonly SiteStore[]): SiteStore[] {
  return sites
    .map((site) => ({ site, name: site.name.toUpperCase() }))
    .sort((one, other) => (one.name === other.name ? 0 : one.name < other.name ? -1 : 1))
    .map(({ site }) => site);
}

const StatusBar = observer(function StatusBar() {
  const { $sites } = useRootStores().$root;
  const [isStoppingAll, setIsStoppingAll] = useState(false);
  const runningCount = $sites.sites.filter(({ siteStatus }) => siteStatus === "running").length;

  const stopAll = () => {
    setIsStoppingAll(true);
    ipcAsync("stopAllSites")
      .catch(reportError)
      .finally(() => setIsStoppingAll(false));
  };

  return (
    <footer className={styles.status}>
      <span>
        <b>{runningCount}</b> {runningCount === 1 ? "site" : "sites"} running
      </span>
      {runningCount > 0 && (
        <TextButton
          {...getElTrackAttrs("StopAllSites")}
          intent="destructive"
          rightIcon={<StopIcon />}
          disabled={isStoppingAll}
          onClick={stopAll}
        >
          Stop all
        </TextButton>
      )}
    </footer>
  );
});
