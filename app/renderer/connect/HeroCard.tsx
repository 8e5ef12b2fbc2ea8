import type { ReactNode } from "react";
import { Text } from "../_components/text/Text.tsx";
import { Title } from "../_components/text/Title.tsx";
import styles from "./HeroCard.module.css";

interface HeroCardProps {
  title: string;
  description: string;
  /** The button that the text leads to. */
  cta: ReactNode;
  media: ReactNode;
}

/** Invites people to something that they don't use yet. */
export function HeroCard({ title, description, cta, media }: HeroCardProps) {
  return (
    <section className={styles.card}>
      {media}
      <div className={styles.words}>
        <Title size="extra-large">{title}</Title>
        <Text dimmed>{description}</Text>
        {cta}
      </div>
    </section>
  );
}
