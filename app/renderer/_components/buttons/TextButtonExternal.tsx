import { ExternalLinkIcon } from "../icons/icons.tsx";
import styles from "./buttons.module.css";
import { LabelledButton, LabelledLink, type ButtonProps, type LinkProps } from "./LabelledButton.tsx";
import type { TextButtonLook } from "./TextButton.tsx";

type TextButtonExternalProps = TextButtonLook &
  (Omit<ButtonProps, "size" | "rightIcon"> | Omit<LinkProps, "rightIcon">);

/** Leads out of the application: opens `href` in the user's browser, or runs `onClick`. */
export function TextButtonExternal({ intent, inline, ...props }: TextButtonExternalProps) {
  const look = {
    className: inline ? styles.inline : styles.text,
    "data-intent": intent,
    // Links in a sentence have no icon. They are underlined on hover instead. An icon of the link's own is enough.
    rightIcon: inline || props.leftIcon ? undefined : <ExternalLinkIcon />,
  };
  return "href" in props ? <LabelledLink {...props} {...look} /> : <LabelledButton {...props} {...look} />;
}
