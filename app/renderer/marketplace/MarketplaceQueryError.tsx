import { getElTrackAttrs } from "../../shared/analytics/trackElements.ts";
import { Button } from "../_components/buttons/Button.tsx";
import { EmptyArea } from "../_components/text/EmptyArea.tsx";
import { Text } from "../_components/text/Text.tsx";
import styles from "./Marketplace.module.css";

interface MarketplaceQueryErrorProps {
  /** Missing if the catalogue has answered, but not with what was asked for. */
  error?: unknown;
  refetch: () => Promise<unknown>;
  /** Distinguishes the screens in usage analytics. */
  trackRole: "Community" | "Addon1" | "Addon2" | "Releases";
}

/** Shown if the catalogue doesn't answer. */
export function MarketplaceQueryError({ error, refetch, trackRole }: MarketplaceQueryErrorProps) {
  const reason = formatErrorMessage(error);
  return (
    <EmptyArea border={false}>
      <div className={styles.problem} role="alert">
        <p>Oops! We had some trouble loading the Add-ons page.</p>
        {reason && <Text dimmed>{reason}</Text>}
      </div>
      <Button
        {...getElTrackAttrs("AddonQueryErrorRetry", trackRole)}
        // If it fails again, the query itself has the new error.
        onClick={() => void refetch().catch(() => undefined)}
      >
        Try again
      </Button>
    </EmptyArea>
  );
}

function formatErrorMessage(error: unknown): string | undefined {
  const message = typeof error === "string" ? error : (error as { message?: unknown } | undefined)?.message;
  return typeof message === "string" ? message : undefined;
}
