import type { ReactNode } from "react";
import { Text } from "../_components/text/Text.tsx";
import { Title } from "../_components/text/Title.tsx";
import styles from "./PageTitleBar.module.css";

interface PageTitleBarProps {
  title: ReactNode;
  /** Controls for the whole page. */
  children?: ReactNode;
}

export function PageTitleBar({ title, children }: PageTitleBarProps) {
  return (
    <header className={styles.bar}>
      <Title tag="h1" size="extra-large">
        <Text tag="span" ellipsis>
          {title}
        </Text>
      </Title>
      {children}
    </header>
  );
}
