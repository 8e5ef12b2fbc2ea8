import { useEffect, useRef } from "react";
import { NavLink } from "react-router-dom";
import { getOrvelChannel } from "../../shared/helpers/buildChannel.ts";
import type { PreferencesMenuItem } from "./addonMenuItems.ts";
import styles from "./SettingsSidebar.module.css";

/** The list of panes. */
export function SettingsSidebar({ addonMenuItems = [] }: { addonMenuItems?: readonly PreferencesMenuItem[] }) {
  const title = useRef<HTMLHeadingElement>(null);
  // Screen readers then say where the user is, and the next Tab leads to the first pane.
  useEffect(() => title.current?.focus(), []);

  return (
    <div className={styles.panes}>
      <h1 ref={title} tabIndex={-1} className={styles.title}>
        Preferences
      </h1>
      <nav aria-label="User Preferences">
        <NavLink exact to="/settings/">
          Appearance &amp; behavior
        </NavLink>
        <NavLink to="/settings/new">New site defaults</NavLink>
        <NavLink to="/settings/exporting">Exporting</NavLink>
        <NavLink to="/settings/connect">Connected accounts</NavLink>
        {addonMenuItems.map(({ path, displayName }) => (
          <NavLink key={path} to={`/settings/${path}`}>
            {displayName}
          </NavLink>
        ))}
        <NavLink to="/settings/advanced">Advanced</NavLink>
        {getOrvelChannel() === "dev" && <NavLink to="/settings/development">Development</NavLink>}
      </nav>
    </div>
  );
}
