import styles from "./buttons.module.css";
import { LabelledButton, type ButtonProps } from "./LabelledButton.tsx";

export interface TextButtonLook {
  /** Extra large as the title of a page. */
  size?: "default" | "large" | "extra-large" | undefined;
  /** Plain in the colour of the text, for tools that are no decision. */
  intent?: "default" | "plain" | "destructive" | undefined;
  /** Inside a sentence, in its size. */
  inline?: boolean | undefined;
}

/** For what is less important than the buttons beside it. */
export function TextButton({ intent, inline, ...button }: Omit<ButtonProps, "size"> & TextButtonLook) {
  return <LabelledButton {...button} className={inline ? styles.inline : styles.text} data-intent={intent} />;
}
