import type { LucideIcon } from "lucide-react";
import { EmptyArea } from "../_components/text/EmptyArea.tsx";
import { Text } from "../_components/text/Text.tsx";
import { Title } from "../_components/text/Title.tsx";
import styles from "./EmptyPage.module.css";

interface EmptyPageProps {
  icon: LucideIcon;
  title: string;
  text: string;
}

/** A page with only a message. */
export function EmptyPage({ icon: Picture, title, text }: EmptyPageProps) {
  return (
    <main className={styles.page}>
      <EmptyArea border={false} fadeIn>
        <Picture className={styles.picture} size={80} strokeWidth={5} absoluteStrokeWidth aria-hidden />
        <div className={styles.words}>
          <Title tag="h1" size="extra-large">
            {title}
          </Title>
          <Text dimmed>{text}</Text>
        </div>
      </EmptyArea>
    </main>
  );
}
