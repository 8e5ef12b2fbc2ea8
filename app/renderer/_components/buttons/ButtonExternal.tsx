import { ExternalLinkIcon } from "../icons/icons.tsx";
import styles from "./buttons.module.css";
import { LabelledLink, type LinkProps } from "./LabelledButton.tsx";

interface ButtonExternalProps extends Omit<LinkProps, "leftIcon" | "rightIcon" | "disabled"> {
  /** For the main action of a screen. */
  primary?: boolean;
}

/** Opens `href` in the user's browser. */
export function ButtonExternal({ primary, ...link }: ButtonExternalProps) {
  return <LabelledLink {...link} className={primary ? styles.main : styles.plain} rightIcon={<ExternalLinkIcon />} />;
}
