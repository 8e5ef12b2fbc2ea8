import styles from "./buttons.module.css";
import { LabelledButton, LabelledLink, type ButtonProps, type LinkProps } from "./LabelledButton.tsx";

interface PrimaryButtonProps extends ButtonProps {
  /** Use "destructive" only where the user confirms a deletion. */
  intent?: "default" | "destructive";
}

interface PrimaryLinkProps extends Omit<LinkProps, "href"> {
  /** A route of this window, such as `/main/create-site`. */
  to: string;
  size?: ButtonProps["size"];
}

/** The main action of a screen. Use at most one per screen. */
export function PrimaryButton(props: PrimaryButtonProps | PrimaryLinkProps) {
  if ("to" in props) {
    const { to, ...link } = props;
    return <LabelledLink {...link} href={`#${to}`} className={styles.main} />;
  }
  const { intent, ...button } = props;
  return <LabelledButton {...button} className={styles.main} data-intent={intent} />;
}
