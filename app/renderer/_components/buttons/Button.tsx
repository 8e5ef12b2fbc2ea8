import styles from "./buttons.module.css";
import { LabelledButton, type ButtonProps } from "./LabelledButton.tsx";

export function Button(button: ButtonProps) {
  return <LabelledButton {...button} className={styles.plain} />;
}
