import { Children, type ReactElement, type ReactNode } from "react";
import { Link, type RouteComponentProps } from "react-router-dom";
import styles from "./TertiaryNav.module.css";

interface TertiaryNavItemProps {
  /** Starts with a slash. Relative to the navigation's route. */
  path: string;
  /** Renders the pane. */
  render: () => ReactNode;
  children: ReactNode;
}

/** Renders nothing itself: `TertiaryNav` reads its props. */
export function TertiaryNavItem(_item: TertiaryNavItemProps): ReactNode {
  return null;
}

interface TertiaryNavProps extends RouteComponentProps<Record<string, string | undefined>> {
  "aria-label": string;
  children: ReactNode;
}

/** A list of panes, with the current pane beside it. If the route names no pane, the first one is shown. */
export function TertiaryNav({ match, location, "aria-label": label, children }: TertiaryNavProps) {
  const items = Children.toArray(children).map((child) => (child as ReactElement<TertiaryNavItemProps>).props);
  const addressOf = ({ path }: TertiaryNavItemProps) =>
    match.url.replace(/\/$/, "") + path.split("/").map(encodeURIComponent).join("/");
  const current =
    items.find((item) => `${location.pathname}/`.startsWith(`${decodeURI(addressOf(item))}/`)) ?? items[0];

  return (
    <div className={styles.split}>
      <nav className={styles.list} aria-label={label}>
        {items.map((item) => (
          <Link key={item.path} to={addressOf(item)} aria-current={item === current ? "page" : undefined}>
            {item.children}
          </Link>
        ))}
      </nav>
      <div key={current?.path} className={styles.pane}>
        {current?.render()}
      </div>
    </div>
  );
}
