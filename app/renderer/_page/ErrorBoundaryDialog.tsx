import { Component, type ErrorInfo, type ReactNode } from "react";
import { getProductName } from "../../shared/hooks/addonCode.ts";
import { getLogger } from "../../shared/logging.ts";
import { Button } from "../_components/buttons/Button.tsx";
import { EmptyArea } from "../_components/text/EmptyArea.tsx";
import { Text } from "../_components/text/Text.tsx";
import { Title } from "../_components/text/Title.tsx";
import { captureException } from "../_helpers/errorReporting.ts";

interface ErrorBoundaryDialogProps {
  /** When this changes after a failure, the content is rendered again. */
  place?: string;
  /** Shown after a failure, instead of a message with a button to try again. */
  fallback?: ReactNode;
  /** The add-on that draws the content. */
  addon?: string | null;
  children: ReactNode;
}

interface ErrorBoundaryDialogState {
  lastPlace: string | undefined;
  hasFailed: boolean;
}

/** An error boundary. If its content fails to render, the rest of the window still works. */
export class ErrorBoundaryDialog extends Component<ErrorBoundaryDialogProps, ErrorBoundaryDialogState> {
  override state: ErrorBoundaryDialogState = { lastPlace: undefined, hasFailed: false };

  static getDerivedStateFromError(): Partial<ErrorBoundaryDialogState> {
    return { hasFailed: true };
  }

  static getDerivedStateFromProps(
    { place }: ErrorBoundaryDialogProps,
    { lastPlace, hasFailed }: ErrorBoundaryDialogState,
  ): ErrorBoundaryDialogState {
    return { lastPlace: place, hasFailed: hasFailed && place === lastPlace };
  }

  override componentDidCatch(error: Error, { componentStack }: ErrorInfo): void {
    const eventId = captureException(error);
    const { addon } = this.props;
    const title = addon ? `The add-on ${addon} could not draw its content.` : "A page could not be drawn.";
    getLogger({ class: "ErrorBoundaryDialog" }).error(title, { error, componentStack, eventId });
  }

  override render(): ReactNode {
    const { children, fallback, addon } = this.props;
    if (!this.state.hasFailed) return children;
    if (fallback !== undefined) return fallback;
    return (
      <div role="alert" style={{ display: "contents" }}>
        <EmptyArea border={false}>
          <Title>This page could not be shown</Title>
          <Text dimmed>
            {addon && `It belongs to the add-on ${getProductName(addon)}. `}
            What went wrong is in Orvel’s log. Everything else still works.
          </Text>
          <Button onClick={() => this.setState({ hasFailed: false })}>Try again</Button>
        </EmptyArea>
      </div>
    );
  }
}
