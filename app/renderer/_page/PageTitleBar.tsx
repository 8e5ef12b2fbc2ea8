import type { ReactNode } from "react";
import { Text } from "../_components/text/Text.tsx";
import { Title } from "../_components/text/Title.tsx";
import styles from "./PageTitleBar.module.css";

interface PageTitleBarProps {
  title: ReactNode;
  /** Separates the bar from the page, unless tabs follow. */
  hasLine?: boolean;
  /** Controls for the whole page. */
  children?: ReactNode;
}

export function PageTitleBar({ title, hasLine = false, children }: PageTitleBarProps) {
  return (
    <header className={styles.bar} data-has-line={hasLine}>
      <Title tag="h1" size="extra-large">
        <Text tag="span" ellipsis>
          {title}
        </Text>
      </Title>
      {children}
    </header>
  );
}
