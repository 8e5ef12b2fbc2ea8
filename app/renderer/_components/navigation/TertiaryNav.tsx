import { Children, type ReactElement, type ReactNode } from "react";
import { Link, type RouteComponentProps } from "react-router-dom";
import styles from "./TertiaryNav.module.css";

interface TertiaryNavItemProps {
  /** Begins with a slash and continues the route of the navigation. */
  path: string;
  /** Gives the pane. */
  render: () => ReactNode;
  children: ReactNode;
}

/** Tells `TertiaryNav` what to draw. */
export function TertiaryNavItem(_item: TertiaryNavItemProps): ReactNode {
  return null;
}

interface TertiaryNavProps extends RouteComponentProps<Record<string, string | undefined>> {
  "aria-label": string;
  children: ReactNode;
}

/** Panes side by side with their list. On the bare route, which names none, the first one shows. */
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
