import styles from "./text.module.css";

/** A hairline across the column, or a short upright one between the tools of a row. */
export function Divider({ vertical = false }: { vertical?: boolean }) {
  return (
    <hr className={vertical ? styles.upright : styles.rule} aria-orientation={vertical ? "vertical" : undefined} />
  );
}
