import type { ReactNode } from "react";
import { Mark } from "../_components/Mark.tsx";
import { Title } from "../_components/text/Title.tsx";
import styles from "./SmallWindow.module.css";
import { Window } from "./Window.tsx";

interface SmallWindowProps {
  /** The title of the window itself. */
  title: string;
  heading: string;
  /** Centres the content instead of filling the window with it. */
  centered?: boolean;
  children?: ReactNode;
}

/** A window with one question or task, such as the terms of service. */
export function SmallWindow({ title, heading, centered, children }: SmallWindowProps) {
  return (
    <Window title={title}>
      <main className={styles.page} data-centered={centered}>
        {!centered && <Mark className={styles.mark} />}
        <Title tag="h1">{heading}</Title>
        {children}
      </main>
    </Window>
  );
}

export function SmallWindowButtons({ children }: { children: ReactNode }) {
  return <div className={styles.buttons}>{children}</div>;
}
