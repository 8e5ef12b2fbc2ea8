import styles from "./EnvironmentBadge.module.css";

const letters = { production: "PRD", staging: "STG", development: "DEV" };

interface EnvironmentBadgeProps {
  environment: keyof typeof letters;
  id?: string;
}

/** Stands beside the name of the environment, so screen readers leave it out. */
export function EnvironmentBadge({ environment, id }: EnvironmentBadgeProps) {
  return (
    <span id={id} className={styles.badge} data-environment={environment} aria-hidden>
      {letters[environment]}
    </span>
  );
}
