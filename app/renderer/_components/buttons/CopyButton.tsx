import { Check, Copy } from "lucide-react";
import { useEffect, useState } from "react";
import { Icon } from "../Icon.tsx";
import { Button } from "./Button.tsx";
import styles from "./buttons.module.css";
import { IconButton } from "./IconButton.tsx";

interface CopyButtonProps {
  /** The text to copy. */
  text: string;
  /** Shows only the icon, without the word "Copy". */
  iconOnly?: boolean;
  disabled?: boolean;
  onClick?: () => void;
  id?: string | undefined;
  "aria-label"?: string;
}

const COPIED_MS = 1000;

export function CopyButton({ text, iconOnly, onClick, "aria-label": label, ...button }: CopyButtonProps) {
  const [copiedAt, setCopiedAt] = useState<number | null>(null);
  const isCopied = copiedAt !== null;

  useEffect(() => {
    if (copiedAt === null) return;
    const timer = setTimeout(() => setCopiedAt(null), COPIED_MS);
    return () => clearTimeout(timer);
  }, [copiedAt]);

  const copy = () => {
    window.desktopShell.copyText(text);
    setCopiedAt(Date.now());
    onClick?.();
  };

  const icon = <Icon of={isCopied ? Check : Copy} />;
  if (iconOnly) {
    return (
      <IconButton
        {...button}
        icon={icon}
        aria-label={isCopied ? "Copied" : (label ?? "Copy to clipboard")}
        onClick={copy}
      />
    );
  }
  return (
    <Button {...button} leftIcon={icon} aria-label={isCopied ? "Copied" : label} onClick={copy}>
      <span className={styles.copy} data-copied={isCopied}>
        <span>Copy</span>
        <span>Copied</span>
      </span>
    </Button>
  );
}
