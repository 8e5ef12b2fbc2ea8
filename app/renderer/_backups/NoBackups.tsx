import { CloudUpload } from "lucide-react";
import type { ReactNode } from "react";
import { EmptyArea } from "../_components/text/EmptyArea.tsx";
import { Title } from "../_components/text/Title.tsx";
import styles from "./NoBackups.module.css";

interface NoBackupsProps {
  title: string;
  /** What can be done about it. */
  children?: ReactNode;
}

/** In place of a list of backups that has none. */
export function NoBackups({ title, children }: NoBackupsProps) {
  return (
    <EmptyArea border={false} fadeIn>
      <CloudUpload className={styles.picture} size={72} strokeWidth={4.5} absoluteStrokeWidth aria-hidden />
      <Title size="extra-large">{title}</Title>
      {children}
    </EmptyArea>
  );
}
