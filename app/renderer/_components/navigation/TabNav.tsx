import type { ReactNode } from "react";
import { NavLink, type NavLinkProps } from "react-router-dom";
import styles from "./TabNav.module.css";

interface TabNavProps {
  /** The first tab is only current on its exact path. The others also match paths below theirs. */
  tabs: readonly { path: string; label: ReactNode; id?: string | undefined }[];
  /** The place that decides which tab is current, if a drawer over the tabs has a place of its own. */
  location?: NavLinkProps["location"];
  /** Buttons for the whole page, at the right end. */
  aux?: ReactNode;
  "aria-label": string;
  /** More links, or menus. */
  children?: ReactNode;
}

export function TabNav({ tabs, location, aux, "aria-label": label, children }: TabNavProps) {
  return (
    <div className={styles.bar}>
      <nav className={styles.tabs} aria-label={label}>
        {tabs.map(({ path, label: text, id }, index) => (
          <NavLink key={path} id={id} to={path} exact={index === 0} location={location}>
            {text}
          </NavLink>
        ))}
        {children}
      </nav>
      {aux && <div className={styles.aux}>{aux}</div>}
    </div>
  );
}
