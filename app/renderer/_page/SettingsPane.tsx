import type { ReactNode } from "react";
import { getElTrackAttrs } from "../../shared/analytics/trackElements.ts";
import { PrimaryButton } from "../_components/buttons/PrimaryButton.tsx";
import { TextButton } from "../_components/buttons/TextButton.tsx";
import { Text } from "../_components/text/Text.tsx";
import { Title } from "../_components/text/Title.tsx";
import { ErrorBoundaryDialog } from "./ErrorBoundaryDialog.tsx";
import styles from "./SettingsPane.module.css";

interface SettingsPaneProps {
  title?: string;
  children?: ReactNode;
  /** If it fails, the user is told why. */
  onApply?: () => void | Promise<void>;
  disabledApply?: boolean;
  applyLabel?: string;
  /** The button is only shown if `onCancel` is set too. */
  showCancel?: boolean;
  onCancel?: () => void;
  /** For panes where each change applies at once. */
  noApply?: boolean;
}

/** The frame of a pane: its title, its content, and the button that stores the changes. */
export function SettingsPane(props: SettingsPaneProps) {
  const { title = "", children, onApply, disabledApply, applyLabel = "Apply", showCancel, onCancel, noApply } = props;
  const apply = async () => {
    try {
      await onApply?.();
    } catch (error) {
      reportError(error);
      const reason = error instanceof Error ? error.message : String(error);
      window.desktopShell.showErrorBox("Uh-oh! Unable to save your preferences.", reason);
    }
  };

  return (
    <ErrorBoundaryDialog>
      <section className={styles.pane} aria-label={title}>
        <header className={styles.head}>
          <Title>
            <Text tag="span" ellipsis>
              {title}
            </Text>
          </Title>
        </header>
        <div className={styles.content}>{children}</div>
        {!noApply && (
          <footer className={styles.foot}>
            {showCancel && onCancel && (
              <TextButton {...getElTrackAttrs("SettingsClose2")} onClick={onCancel}>
                Cancel
              </TextButton>
            )}
            <PrimaryButton {...getElTrackAttrs("SettingsApply")} disabled={disabledApply} onClick={() => void apply()}>
              {applyLabel}
            </PrimaryButton>
          </footer>
        )}
      </section>
    </ErrorBoundaryDialog>
  );
}
