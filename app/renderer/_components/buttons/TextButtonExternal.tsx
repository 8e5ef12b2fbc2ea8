import { ExternalLinkIcon } from "../icons/icons.tsx";
import styles from "./buttons.module.css";
import { LabelledButton, LabelledLink, type ButtonProps, type LinkProps } from "./LabelledButton.tsx";
import type { TextButtonLook } from "./TextButton.tsx";

type TextButtonExternalProps = TextButtonLook &
  (Omit<ButtonProps, "size" | "rightIcon"> | Omit<LinkProps, "rightIcon">);

/** Leaves the application: by its address, which opens in the user's browser, or by what `onClick` does. */
export function TextButtonExternal({ intent, inline, ...props }: TextButtonExternalProps) {
  const look = {
    className: inline ? styles.inline : styles.text,
    "data-intent": intent,
    // Words in a sentence have an underline instead.
    rightIcon: inline ? undefined : <ExternalLinkIcon />,
  };
  return "href" in props ? <LabelledLink {...props} {...look} /> : <LabelledButton {...props} {...look} />;
}
