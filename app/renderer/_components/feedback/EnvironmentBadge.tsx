import styles from "./EnvironmentBadge.module.css";

const letters = { production: "PRD", staging: "STG", development: "DEV" };

interface EnvironmentBadgeProps {
  environment: keyof typeof letters;
  id?: string;
}

/** Hidden from screen readers, because the environment's name is always beside it. */
export function EnvironmentBadge({ environment, id }: EnvironmentBadgeProps) {
  return (
    <span id={id} className={styles.badge} data-environment={environment} aria-hidden>
      {letters[environment]}
    </span>
  );
}
