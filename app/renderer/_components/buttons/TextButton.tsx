import styles from "./buttons.module.css";
import { LabelledButton, type ButtonProps } from "./LabelledButton.tsx";

export interface TextButtonLook {
  /** Extra large for the title of a page. */
  size?: "default" | "large" | "extra-large" | undefined;
  /** Plain buttons have the colour of the text. Use them for tools, not for decisions. */
  intent?: "default" | "plain" | "destructive" | undefined;
  /** For a button within a sentence. It has the same size as the text around it. */
  inline?: boolean | undefined;
}

/** For actions that matter less than the buttons beside them. */
export function TextButton({ intent, inline, ...button }: Omit<ButtonProps, "size"> & TextButtonLook) {
  return <LabelledButton {...button} className={inline ? styles.inline : styles.text} data-intent={intent} />;
}
