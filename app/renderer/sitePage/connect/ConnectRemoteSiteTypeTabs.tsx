import { useKeyboardFocus } from "../../_hooks/useKeyboardFocus.ts";
import styles from "./ConnectDrawer.module.css";

export type PushType = "existing" | "new";

const tabs = [
  { type: "existing", text: "an existing site", label: "Push to an existing site" },
  { type: "new", text: "a new site", label: "Push to a new site" },
] as const;
const headingId = "push-drawer-remote-site-tablist";

/** Ties the fields of a push type to its tab. */
export const getTabPanelAttributes = (type: PushType) => ({
  id: `push-drawer-remote-site-tabpanel-${type}`,
  role: "tabpanel",
  "aria-labelledby": `push-drawer-remote-site-tab-${type}`,
});

interface ConnectRemoteSiteTypeTabsProps {
  selectedTab: PushType;
  setSelectedTab: (type: PushType) => void;
}

/** The heading and the tabs read as one sentence. A tab is chosen as soon as it has the focus. */
export function ConnectRemoteSiteTypeTabs({ selectedTab, setSelectedTab }: ConnectRemoteSiteTypeTabsProps) {
  const { focusableItems, handleKeyDown } = useKeyboardFocus(tabs);
  // The focus also comes back to the tab that is chosen already.
  const choose = (type: PushType) => {
    if (type !== selectedTab) setSelectedTab(type);
  };
  return (
    <div className={styles.tabs}>
      <h2 id={headingId} aria-label="Choose to push to an existing or new site">
        Push to...
      </h2>
      <div role="tablist" aria-labelledby={headingId}>
        {tabs.map(({ type, text, label }, index) => (
          <button
            key={type}
            ref={(tab) => {
              if (tab) focusableItems.set(index, tab);
            }}
            type="button"
            role="tab"
            id={`push-drawer-remote-site-tab-${type}`}
            aria-label={label}
            aria-selected={type === selectedTab}
            aria-controls={`push-drawer-remote-site-tabpanel-${type}`}
            tabIndex={type === selectedTab ? 0 : -1}
            onClick={() => choose(type)}
            onFocus={() => choose(type)}
            onKeyDown={(event) => handleKeyDown(event, index)}
          >
            {text}
          </button>
        ))}
      </div>
    </div>
  );
}
